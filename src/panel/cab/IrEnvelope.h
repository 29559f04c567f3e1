#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace mossgate::appkit
{

/** An impulse response as its picture needs it: how loud it is when, and what the file says of itself. */
class IrEnvelope
{
public:
    IrEnvelope() = default;

    /** Empty when the bytes hold no sound. */
    explicit IrEnvelope (const juce::MemoryBlock& file);

    bool isEmpty() const noexcept { return peaks.empty(); }
    double lengthMs() const noexcept { return milliseconds; }

    /** Fills the bins with the loudest moments of the first part, the whole when it is 0 or too long. The loudest bin
        is 1. Fast however long the response is. */
    void overview (double partMs, std::vector<float>& bins) const;

    juce::String longInfo, shortInfo;

private:
    float loudest (std::size_t begin, std::size_t end) const;

    std::vector<float> peaks;      // sample by sample, over all channels
    std::vector<float> blockPeaks; // the same for each whole block
    double milliseconds = 0.0;
};

} // namespace mossgate::appkit
