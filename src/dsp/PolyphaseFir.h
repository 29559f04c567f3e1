#pragma once

#include <vector>

namespace wrenamp::dsp
{

/** Takes a signal to a multiple of its sample rate and back, for the stages that would alias otherwise.

    There and back takes `tapsPerPhase - 1` samples of the lower rate, whatever the factor.
*/
class PolyphaseFir
{
public:
    /** Takes factors from 2 to 64 and 4 to 1024 taps a phase; on others nothing changes. At most 16 channels are kept.
        Factors of 2, 4 and 8 with an even number of taps are the fast ones. */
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
    /** Signals at the lower rate, each with its past in front of the samples that are worked on. */
    using Rows = std::vector<float>;

    void raiseBlock (const float* x, int numSamples, float* output) const noexcept;
    void lowerBlock (const float* input, int numSamples, float* rows, float* output) const noexcept;

    int phases = 0, channels = 0, numTaps = 0, rowLength = 0;
    std::vector<float> prototype;
    std::vector<float> upTaps, downTaps;
    std::vector<Rows> upRows, downRows; // one signal a channel; as many as there are phases
};

} // namespace wrenamp::dsp
