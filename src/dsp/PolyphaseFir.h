#pragma once

#include <vector>

namespace wrenamp::dsp
{

/** Oversampling by a whole factor and back, with polyphase FIR filters. For stages that would otherwise cause aliasing.

    Upsampling and downsampling together delay the signal by `tapsPerPhase - 1` samples of the base rate, whatever the
    factor.
*/
class PolyphaseFir
{
public:
    /** `newPhases` is the oversampling factor, 2 to 64. Each phase has 4 to 1024 taps. Returns false for other values
        and keeps the last design. More than 16 channels count as 16. Factors of 2, 4 and 8 with an even number of taps
        are the fastest. */
    [[nodiscard]] bool design (int newPhases, int newChannels, int newTapsPerPhase);
    void reset() noexcept;

    int getPhases() const noexcept { return phases; }
    int getChannels() const noexcept { return channels; }
    const std::vector<float>& getPrototype() const noexcept { return prototype; }

    /** Writes `phases` times as many samples as it reads. */
    void upsample (const float* const* input, int numChannels, int numSamples, float* const* output) noexcept;

    /** Reads `phases` times as many samples as it writes: `numSamples` counts the output. */
    void downsample (const float* const* input, int numChannels, int numSamples, float* const* output) noexcept;

private:
    /** Signals at the base rate. Each consists of the past samples that the filter reads and the current block. */
    using Rows = std::vector<float>;

    void upsampleBlock (const float* x, int numSamples, float* output) const noexcept;
    void downsampleBlock (const float* input, int numSamples, float* rows, float* output) const noexcept;

    int phases = 0, channels = 0, numTaps = 0, rowLength = 0;
    std::vector<float> prototype;
    std::vector<float> upTaps, downTaps;
    std::vector<Rows> upRows, downRows; // one per channel; downRows with a signal per phase
};

} // namespace wrenamp::dsp
