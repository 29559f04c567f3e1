#pragma once

#include "dsp/FastMaths.h"

#include <bit>
#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>

// Mathematical functions for the cabinet renderer. They use only operations that all platforms round alike, because a
// rendered cabinet is identified by a hash of its bytes. The standard functions can differ in the last digit.
namespace cabir::synth
{

using Complex = std::complex<double>;

inline constexpr auto pi = std::numbers::pi;
inline constexpr auto speedOfSound = 343.0; // metres a second

/** Evaluates a polynomial. The coefficients start with that of the highest power. */
template <typename... Coefficients>
constexpr double polynomial (double x, double sum, Coefficients... coefficients)
{
    ((sum = sum * x + coefficients), ...);
    return sum;
}

inline constexpr auto wholeShift = 0x1.8p52; // a double of this size has no fractional bits

/** Rounds to the nearest integer, halves to the even one. The magnitude of x must be below 2^51. */
inline double nearestWhole (double x)
{
    return (x + wholeShift) - wholeShift;
}

struct SineCosine
{
    double sine;
    double cosine;
};

/** Returns the sine and cosine of an angle in full turns. Has no branches, so that the compiler can vectorise loops. */
inline SineCosine sineCosine (double turns)
{
    // Taylor series for a quarter of the angle, at most an eighth of a turn. Doubling the angle twice gives the result.
    const auto x = (turns - nearestWhole (turns)) * (pi / 2.0);
    const auto z = x * x;
    const auto sine = x
                      * polynomial (z,
                                    -1.0 / 1307674368000.0,
                                    1.0 / 6227020800.0,
                                    -1.0 / 39916800.0,
                                    1.0 / 362880.0,
                                    -1.0 / 5040.0,
                                    1.0 / 120.0,
                                    -1.0 / 6.0,
                                    1.0);
    const auto cosine = polynomial (z,
                                    1.0 / 20922789888000.0,
                                    -1.0 / 87178291200.0,
                                    1.0 / 479001600.0,
                                    -1.0 / 3628800.0,
                                    1.0 / 40320.0,
                                    -1.0 / 720.0,
                                    1.0 / 24.0,
                                    -0.5,
                                    1.0);
    const auto doubled = 2.0 * sine * cosine;
    const auto doubledCosine = 1.0 - 2.0 * sine * sine;
    return { 2.0 * doubled * doubledCosine, 1.0 - 2.0 * doubled * doubled };
}

/** Returns e^x for x from -700 to 700. Has no branches, like sineCosine(). */
inline double exponential (double x)
{
    const auto shifted = x * std::numbers::log2e + wholeShift;
    const auto rest = x - (shifted - wholeShift) * std::numbers::ln2;
    // Computes 2^n: the lowest bits of `shifted` hold the integer n, which becomes the exponent of a double.
    const auto scale = std::bit_cast<double> ((std::bit_cast<std::uint64_t> (shifted) + 1023) << 52);

    // Separate sums of the even and the odd powers, which the processor can compute in parallel.
    const auto z = rest * rest;
    const auto even =
        polynomial (z, 1.0 / 479001600.0, 1.0 / 3628800.0, 1.0 / 40320.0, 1.0 / 720.0, 1.0 / 24.0, 0.5, 1.0);
    const auto odd =
        polynomial (z, 1.0 / 6227020800.0, 1.0 / 39916800.0, 1.0 / 362880.0, 1.0 / 5040.0, 1.0 / 120.0, 1.0 / 6.0, 1.0);
    return scale * (even + rest * odd);
}

inline double logarithm (double x)
{
    return wrenamp::dsp::fastLog2 (x) * std::numbers::ln2;
}

/** Converts decibels to a linear gain. */
inline double linear (double db)
{
    return exponential (db * (std::numbers::ln10 / 20.0));
}

/** Returns the arc tangent in radians, for x >= 0. */
inline double arcTangent (double x)
{
    if (x > 1.0)
        return pi / 2.0 - arcTangent (1.0 / x);

    // Halving the angle three times brings x below 0.1, where a short series is accurate.
    for (int i = 0; i < 3; ++i)
        x /= 1.0 + std::sqrt (1.0 + x * x);
    return 8.0 * x
           * polynomial (
               x * x, -1.0 / 15.0, 1.0 / 13.0, -1.0 / 11.0, 1.0 / 9.0, -1.0 / 7.0, 1.0 / 5.0, -1.0 / 3.0, 1.0);
}

/** Returns e^(i * angle), with the angle in full turns. */
inline Complex phasor (double turns)
{
    const auto [sine, cosine] = sineCosine (turns);
    return { cosine, sine };
}

inline double magnitude (const Complex& z)
{
    return std::sqrt (std::norm (z));
}

inline Complex reciprocal (const Complex& z)
{
    return std::conj (z) / std::norm (z);
}

} // namespace cabir::synth
