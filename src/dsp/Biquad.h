#pragma once

#include "dsp/BadSamples.h"

#include <cmath>
#include <complex>

namespace wrenamp::dsp
{

/** Coefficients of a second-order section, normalised to a0 = 1. The default leaves the signal unchanged. */
struct BiquadCoefficients
{
    double b0 = 1.0, b1 = 0.0, b2 = 0.0, a1 = 0.0, a2 = 0.0;

    bool operator== (const BiquadCoefficients&) const = default;

    // `omega` is the corner frequency in radians per sample. A Q of 1 / sqrt (2) gives a Butterworth filter.
    static BiquadCoefficients highPass (double omega, double q) noexcept
    {
        const auto cosine = std::cos (omega), alpha = std::sin (omega) / (2.0 * q), a0 = 1.0 + alpha;
        const auto edge = (1.0 + cosine) / 2.0 / a0;
        return { edge, -2.0 * edge, edge, -2.0 * cosine / a0, (1.0 - alpha) / a0 };
    }

    static BiquadCoefficients lowPass (double omega, double q) noexcept
    {
        const auto cosine = std::cos (omega), alpha = std::sin (omega) / (2.0 * q), a0 = 1.0 + alpha;
        const auto edge = (1.0 - cosine) / 2.0 / a0;
        return { edge, 2.0 * edge, edge, -2.0 * cosine / a0, (1.0 - alpha) / a0 };
    }

    /** Interpolates linearly from `a` to `b`; `fraction` is 0 to 1. The result is stable when both filters are. */
    static BiquadCoefficients
    between (const BiquadCoefficients& a, const BiquadCoefficients& b, double fraction) noexcept
    {
        return { a.b0 + (b.b0 - a.b0) * fraction,
                 a.b1 + (b.b1 - a.b1) * fraction,
                 a.b2 + (b.b2 - a.b2) * fraction,
                 a.a1 + (b.a1 - a.a1) * fraction,
                 a.a2 + (b.a2 - a.a2) * fraction };
    }

    /** The gain for a sine of `omega` radians per sample. */
    double magnitudeAt (double omega) const noexcept
    {
        const auto z = std::polar (1.0, -omega);
        return std::abs ((b0 + z * (b1 + z * b2)) / (1.0 + z * (a1 + z * a2)));
    }
};

/** State of a second-order section for one channel (transposed direct form II). Calculates in double precision,
    whatever `State` is. Use a double state for corner frequencies far below the sample rate. */
template <typename State>
struct BiquadState
{
    State z1 {}, z2 {};

    double process (const BiquadCoefficients& c, double x) noexcept
    {
        const auto y = c.b0 * x + z1;
        z1 = static_cast<State> (c.b1 * x - c.a1 * y + z2);
        z2 = static_cast<State> (c.b2 * x - c.a2 * y);
        return y;
    }

    void process (const BiquadCoefficients& coefficients, float* samples, int numSamples) noexcept
    {
        // Local copies: otherwise the compiler must assume that writing to `samples` changes a float state.
        const auto c = coefficients;
        auto local = *this;
        for (int i = 0; i < numSamples; ++i)
            samples[i] = static_cast<float> (local.process (c, samples[i]));
        *this = local;
    }

    /** Scales the state, as if the past input had been louder by this gain. */
    void scale (double gain) noexcept
    {
        z1 = static_cast<State> (z1 * gain);
        z2 = static_cast<State> (z2 * gain);
    }

    /** Call after each block. Resets a state that is not finite, and sets a faded one to 0 to avoid denormals. */
    void tidy() noexcept
    {
        const auto isValid = std::isfinite (z1) && std::isfinite (z2);
        z1 = isValid ? withoutDenormals (z1) : State {};
        z2 = isValid ? withoutDenormals (z2) : State {};
    }
};

} // namespace wrenamp::dsp
