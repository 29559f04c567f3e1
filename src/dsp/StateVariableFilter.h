#pragma once

#include "dsp/BadSamples.h"

#include <cmath>

namespace wrenamp::dsp
{

/** Coefficients of a second-order state-variable filter. Its corner frequency may be modulated. */
struct SvfCoefficients
{
    double a1 = 1.0, a2 = 0.0, a3 = 0.0; // integrators
    double m0 = 1.0, m1 = 0.0, m2 = 0.0; // weights of input, band-pass and low-pass in the output

    // `g` is tan (pi * cornerHz / sampleRate), `k` is 1 / Q.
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

/** State of a state-variable filter for one channel. Calculates in double precision, whatever `State` is. */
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

    /** Scales the state, as if the past input had been louder by this gain. */
    void scale (float gain) noexcept
    {
        ic1 *= static_cast<State> (gain);
        ic2 *= static_cast<State> (gain);
    }

    /** Call after each block. Resets a state that is not finite, and sets a faded one to 0 to avoid denormals. */
    void tidy() noexcept
    {
        const auto isValid = std::isfinite (ic1) && std::isfinite (ic2);
        ic1 = isValid ? withoutDenormals (ic1) : State {};
        ic2 = isValid ? withoutDenormals (ic2) : State {};
    }
};

} // namespace wrenamp::dsp
