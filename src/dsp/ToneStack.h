#pragma once

#include "dsp/OnePole.h"

#include <array>
#include <cstddef>

namespace wrenamp::drive
{

/** What the sound of the drive passes behind its diodes. */
class ToneStack
{
public:
    void prepare (double sampleRate) noexcept;

    // The position of the knob, 0 to 10
    void setKnob (double position) noexcept;
    /** The next block arrives there evenly. */
    void moveKnob (double position) noexcept;

    void process (float* samples, int numSamples) noexcept;
    void reset() noexcept;
    /** To be called from time to time. False when a filter remembers what is no number. */
    [[nodiscard]] bool tidy() noexcept;

private:
    /** What the knob changes. */
    struct Tone
    {
        double take = 0.0, shelf = 1.0;

        bool operator== (const Tone&) const = default;
    };

    /** What a value of 1 adds to the next outputs, and to the states behind them. */
    static constexpr size_t step = 8;
    struct Effect
    {
        std::array<double, step> outputs {}, states {};
    };

    double next (double input) noexcept;
    void tabulate() noexcept;
    void processMoving (float* samples, int numSamples) noexcept;
    template <typename V>
    void processSteps (float* samples, int numSteps) noexcept;

    double rate = 48000.0;
    std::array<OnePole, 5> poles; // DC blocker, body, presence, tone and smoothing
    Tone tone, toneWanted;

    std::array<Effect, 5 + step> effects; // of the states, then of the inputs
    bool tabulated = false;
};

} // namespace wrenamp::drive
