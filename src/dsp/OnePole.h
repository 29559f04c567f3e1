#pragma once

#include "dsp/FastMaths.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace wrenamp::drive
{

/** One-pole low-pass with trapezoidal integration. Input minus output is the high-pass. */
struct OnePole
{
    double coefficient = 0.0; // weight of the input in the new state; the old state has the weight 1 - coefficient
    double state = 0.0;

    static double coefficientFor (double cornerHz, double sampleRate) noexcept
    {
        const auto g = dsp::polyTan (std::numbers::pi * std::min (cornerHz, 0.45 * sampleRate) / sampleRate);
        return 2.0 * g / (1.0 + g);
    }

    double process (double input) noexcept
    {
        // Only this line forms a dependency chain from sample to sample, so it is as short as possible.
        const auto before = std::exchange (state, state * (1.0 - coefficient) + input * coefficient);
        return 0.5 * (before + state);
    }

    /** Sets a faded state to 0 to avoid denormals. Returns false when the state is not finite. */
    [[nodiscard]] bool tidy() noexcept
    {
        if (std::abs (state) < 1e-25)
            state = 0.0;
        return std::isfinite (state);
    }
};

} // namespace wrenamp::drive
