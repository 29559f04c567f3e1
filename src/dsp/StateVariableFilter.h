#pragma once

#include "dsp/BadSamples.h"

#include <cmath>

namespace wrenamp::dsp
{

/** A second-order filter whose corner may move while it sounds. */
struct SvfCoefficients
{
    double a1 = 1.0, a2 = 0.0, a3 = 0.0; // the filter
    double m0 = 1.0, m1 = 0.0, m2 = 0.0; // what it lets out: input, band and low

    // `g` is the tangent of half the corner in radians per sample, `k` is 1 / Q.
    static SvfCoefficients lowPass (double g, double k) noexcept { return make (g, k, 0.0, 0.0, 1.0); }
    static SvfCoefficients highPass (double g, double k) noexcept { return make (g, k, 1.0, -k, -1.0); }
    static SvfCoefficients bandPass (double g, double k) noexcept { return make (g, k, 0.0, 1.0, 0.0); }
    static SvfCoefficients allPass (double g, double k) noexcept { return make (g, k, 1.0, -2.0 * k, 0.0); }

private:
    static SvfCoefficients make (double g, double k, double input, double band, double low) noexcept
    {
        const auto a1 = 1.0 / (1.0 + g * (g + k)), a2 = g * a1;
        return { a1, a2, g * a2, input, band, low };
    }
};

/** What one channel remembers of a state-variable filter. The arithmetic is double whatever `State` is. */
template <typename State>
struct SvfState
{
    State ic1 {}, ic2 {};

    double process (const SvfCoefficients& c, double x) noexcept
    {
        const auto t = x - ic2;
        const auto band = c.a1 * ic1 + c.a2 * t;
        const auto low = ic2 + c.a2 * ic1 + c.a3 * t;
        ic1 = static_cast<State> (2.0 * band - ic1);
        ic2 = static_cast<State> (2.0 * low - ic2);
        return c.m0 * x + c.m1 * band + c.m2 * low;
    }

    /** Turns up what it holds. */
    void scale (float gain) noexcept
    {
        ic1 *= static_cast<State> (gain);
        ic2 *= static_cast<State> (gain);
    }

    /** To be called after each block: starts afresh after a non-finite sample, and lets a faded tail end. */
    void tidy() noexcept
    {
        const auto isSound = std::isfinite (ic1) && std::isfinite (ic2);
        ic1 = isSound ? withoutDenormals (ic1) : State {};
        ic2 = isSound ? withoutDenormals (ic2) : State {};
    }
};

} // namespace wrenamp::dsp
