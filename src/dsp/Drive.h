#pragma once

#include "dsp/OnePole.h"
#include "dsp/PolyphaseFir.h"
#include "dsp/ToneStack.h"

#include <array>
#include <cstdint>
#include <vector>

namespace wrenamp::drive
{

/** The knobs as the player sees them. A value that is not a number stands for the default. */
struct Knobs
{
    double gain = 5.0;     // 0 to 10
    double tone = 5.0;     // 0 to 10
    double volumeDb = 0.0; // -12 to 12
};

/** An overdrive pedal: an operational amplifier with clipping diodes in its feedback loop. One instance a channel. */
class Drive
{
public:
    static constexpr int latencySamples = 63; // at every rate

    /** Without an oversampling factor (2 to 8) the rate decides. */
    [[nodiscard]] bool prepare (double sampleRate, int oversamplingFactor = 0);

    /** In place, blocks of any length. After prepare() the knobs are taken as they are, later they glide. */
    void process (float* samples, int numSamples, const Knobs& knobs) noexcept;
    /** The next block takes the knobs as they are, too. */
    void forgetKnobs() noexcept { knobsKnown = false; }
    void reset() noexcept;

    /** Samples that hit the ceiling. */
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
    std::array<std::vector<float>, 2> upsampled; // the clean signal and what drives the diodes

    Knobs inEffect;
    bool knobsKnown = false;
    double makeupDb = 0.0;
    Ramp resistance; // over one chunk
    Ramp outputGain;

    OnePole inputLows, feedback; // at the base rate
    ToneStack toneStack;
    bool broken = false; // something that is no number came out
    std::int64_t clipCount = 0;
};

} // namespace wrenamp::drive
