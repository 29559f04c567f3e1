#pragma once

#include "dsp/OnePole.h"

#include <array>
#include <cstddef>

namespace wrenamp::drive
{

/** The filters of the drive pedal that follow its clipping diodes. */
class ToneStack
{
public:
    void prepare (double sampleRate) noexcept;

    // `position` of the tone knob: 0 to 10
    void setKnob (double position) noexcept;
    /** Moves linearly to the new position during the next block. */
    void moveKnob (double position) noexcept;

    void process (float* samples, int numSamples) noexcept;
    void reset() noexcept;
    /** Call regularly. Sets faded filter states to 0. Returns false when a state is not finite. */
    [[nodiscard]] bool tidy() noexcept;

private:
    /** Filter values that depend on the knob: the coefficient of the tone filter and the gain above its corner. */
    struct Tone
    {
        double coefficient = 0.0, shelf = 1.0;

        bool operator== (const Tone&) const = default;
    };

    static constexpr size_t step = 8; // samples that processSteps() computes at once

    /** Response of the filters when one of their states or of the next inputs is 1 and all others are 0: the next
       `step` outputs, and the states after them. */
    struct UnitResponse
    {
        std::array<double, step> outputs {}, states {};
    };

    double next (double input) noexcept;
    void computeUnitResponses() noexcept;
    void processMoving (float* samples, int numSamples) noexcept;
    template <typename V>
    void processSteps (float* samples, int numSteps) noexcept;

    double rate = 48000.0;
    std::array<OnePole, 5> poles; // DC blocker, body, presence, tone and smoothing
    Tone tone, targetTone;

    std::array<UnitResponse, 5 + step> unitResponses; // first for the 5 states, then for the inputs
    bool hasUnitResponses = false;
};

} // namespace wrenamp::drive
