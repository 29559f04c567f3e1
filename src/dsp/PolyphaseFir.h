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
     */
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
    /** The newest samples of one channel, newest first. They are stored twice, so that they always lie in a row. */
    struct History
    {
        std::vector<float> samples;
        int position = 0;

        const float* push (float newest) noexcept;
    };

    int phases = 0, channels = 0, paddedTaps = 0;
    std::vector<float> prototype; // all taps, padded with zeros
    std::vector<float> rows;      // those of each phase, padded too and brought to the gain that the zeros between cost
    std::vector<History> upHistory, downHistory;
};

} // namespace wrenamp::dsp
