#pragma once

#include "dsp/OnePole.h"
#include "dsp/PolyphaseFir.h"
#include "dsp/ToneStack.h"

#include <array>
#include <cstdint>
#include <vector>

namespace wrenamp::drive
{

/** The knob positions as shown to the player. Values that are not finite count as the default. */
struct Knobs
{
    double gain = 5.0;     // 0 to 10
    double tone = 5.0;     // 0 to 10
    double volumeDb = 0.0; // -12 to 12
};

/** An overdrive pedal: an operational amplifier with clipping diodes in its feedback loop. One instance per channel. */
class Drive
{
public:
    static constexpr int latencySamples = 63; // at every rate

    /** `oversamplingFactor` is 2 to 8; 0 chooses it by the sample rate. */
    [[nodiscard]] bool prepare (double sampleRate, int oversamplingFactor = 0);

    /** Works in place on blocks of any length. Changed knobs glide, except in the first block after prepare(). */
    void process (float* samples, int numSamples, const Knobs& knobs) noexcept;
    /** The next block applies its knobs at once, without a glide. */
    void forgetKnobs() noexcept { knobsKnown = false; }
    void reset() noexcept;

    /** Returns the number of output samples that were clipped at the ceiling. */
    [[nodiscard]] std::int64_t getClipCount() const noexcept { return clipCount; }

private:
    static constexpr int chunkLength = 64;
    static constexpr int largestOversampling = 8;
    static constexpr int tapsPerPhase = 64;

    struct Ramp
    {
        double from = 0.0, to = 0.0;
    };

    void designGain() noexcept;
    void moveKnobs (const Knobs& wanted, int numSamples) noexcept;
    void processChunk (float* samples, int numSamples) noexcept;
    void clipAndColour (float* clean, const float* driven, int numSteps) noexcept;
    void tidy() noexcept;

    double rate = 48000.0;
    int oversampling = 8;
    bool prepared = false;
    dsp::PolyphaseFir oversampler;
    std::array<std::vector<float>, 2> upsampled; // the clean signal and the input of the diodes

    Knobs currentKnobs;
    bool knobsKnown = false;
    double makeupDb = 0.0;
    Ramp resistance; // over one chunk
    Ramp outputGain;

    OnePole inputLows, feedback; // at the base rate
    ToneStack toneStack;
    bool broken = false; // the output contained NaN or infinity
    std::int64_t clipCount = 0;
};

} // namespace wrenamp::drive
