#pragma once

#include "dsp/BadSamples.h"

#include <cmath>
#include <complex>

namespace wrenamp::dsp
{

/** A second-order section, a0 being 1. The default passes everything. */
struct BiquadCoefficients
{
    double b0 = 1.0, b1 = 0.0, b2 = 0.0, a1 = 0.0, a2 = 0.0;

    bool operator== (const BiquadCoefficients&) const = default;

    /** `omega` is the corner in radians per sample. A Q of 1 / sqrt 2 makes these the Butterworth filters. */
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

    /** A filter on the way from one to another, `share` being 0 to 1. All of them are stable when both ends are. */
    static BiquadCoefficients between (const BiquadCoefficients& a, const BiquadCoefficients& b, double share) noexcept
    {
        return { a.b0 + (b.b0 - a.b0) * share,
                 a.b1 + (b.b1 - a.b1) * share,
                 a.b2 + (b.b2 - a.b2) * share,
                 a.a1 + (b.a1 - a.a1) * share,
                 a.a2 + (b.a2 - a.a2) * share };
    }

    /** The gain for a sine of `omega` radians per sample. */
    double magnitudeAt (double omega) const noexcept
    {
        const auto z = std::polar (1.0, -omega);
        return std::abs ((b0 + z * (b1 + z * b2)) / (1.0 + z * (a1 + z * a2)));
    }
};

/** What one channel remembers of a section (transposed direct form II). The arithmetic is double whatever `State` is;
    filters with corners far below the sample rate want double states too.
*/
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
        // Local copies: a float state could otherwise be changed by every store to the samples.
        const auto c = coefficients;
        auto local = *this;
        for (int i = 0; i < numSamples; ++i)
            samples[i] = static_cast<float> (local.process (c, samples[i]));
        *this = local;
    }

    /** Turns up what it holds. */
    void scale (double gain) noexcept
    {
        z1 = static_cast<State> (z1 * gain);
        z2 = static_cast<State> (z2 * gain);
    }

    /** To be called after each block: starts afresh after a non-finite sample, and lets a faded tail end. */
    void tidy() noexcept
    {
        const auto isSound = std::isfinite (z1) && std::isfinite (z2);
        z1 = isSound ? withoutDenormals (z1) : State {};
        z2 = isSound ? withoutDenormals (z2) : State {};
    }
};

} // namespace wrenamp::dsp
