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
    void upsampleBlock (const float* x, int numSamples, float* output) const noexcept;
    void downsampleBlock (const float* input, int numSamples, float* signals, float* output) const noexcept;

    int phases = 0, channels = 0;
    std::vector<float> prototype; // low-pass filter at the oversampled rate

    // Phase p is a filter at the base rate. It has the taps p, p + phases, p + 2 * phases and so on of the prototype.
    int numTaps = 0;
    std::vector<float> upTaps, downTaps;

    // Input of the phases at the base rate: `numTaps` past samples, followed by the current block.
    int signalLength = 0;
    std::vector<std::vector<float>> upSignals;   // one per channel, for all phases
    std::vector<std::vector<float>> downSignals; // one per channel, with a signal for each phase
};

} // namespace wrenamp::dsp
