#pragma once

#include "dsp/FastMaths.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace wrenamp::drive
{

/** A trapezoidal one-pole low-pass; the input less its output is the high-pass. */
struct OnePole
{
    double take = 0.0; // what a sample adds to the state; the rest of the old state stays
    double state = 0.0;

    static double takeFor (double cornerHz, double sampleRate) noexcept
    {
        const auto g = dsp::polyTan (std::numbers::pi * std::min (cornerHz, 0.45 * sampleRate) / sampleRate);
        return 2.0 * g / (1.0 + g);
    }

    double process (double input) noexcept
    {
        // The next sample waits for nothing but this.
        const auto before = std::exchange (state, state * (1.0 - take) + input * take);
        return 0.5 * (before + state);
    }

    /** Lets a faded tail end. False when what it remembers is no number. */
    [[nodiscard]] bool tidy() noexcept
    {
        if (std::abs (state) < 1e-25)
            state = 0.0;
        return std::isfinite (state);
    }
};

} // namespace wrenamp::drive
