#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace mossgate::appkit
{

/** The peak envelope of an impulse response for its display, and the format of its file as text. */
class IrEnvelope
{
public:
    IrEnvelope() = default;

    /** Decodes an audio file. The envelope stays empty if that fails. */
    explicit IrEnvelope (const juce::MemoryBlock& file);

    bool isEmpty() const noexcept { return peaks.empty(); }
    double lengthMs() const noexcept { return milliseconds; }

    /** Fills `bins` with the peaks of the first `partMs` milliseconds, normalised to 1. If `partMs` is 0 or longer than
        the response, the bins span the whole response. */
    void overview (double partMs, std::vector<float>& bins) const;

    juce::String longInfo, shortInfo;

private:
    float peakBetween (std::size_t begin, std::size_t end) const;

    std::vector<float> peaks;      // peak of all channels for each sample
    std::vector<float> blockPeaks; // the same for each whole block, which makes overview() fast
    double milliseconds = 0.0;
};

} // namespace mossgate::appkit
