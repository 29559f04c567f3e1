#pragma once

#include "dsp/FastMaths.h"

#include <bit>
#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>

/**
 * The functions that the cabinet renderer needs, made of nothing but exactly rounded operations. The standard ones
 * differ in their last digit from one processor or system to the next, and a rendered cabinet is known by its bytes.
 */
namespace cabir::synth
{

using Complex = std::complex<double>;

inline constexpr auto pi = std::numbers::pi;
inline constexpr auto speedOfSound = 343.0; // metres a second

/** Sums coefficient * x^n, the highest power first. */
template <typename... Coefficients>
constexpr double polynomial (double x, double sum, Coefficients... coefficients)
{
    ((sum = sum * x + coefficients), ...);
    return sum;
}

inline constexpr auto wholeShift = 0x1.8p52; // a number of this size has no room for a fraction

/** Halves go to the even neighbour; for numbers below 2^51. */
inline double nearestWhole (double x)
{
    return (x + wholeShift) - wholeShift;
}

struct SineCosine
{
    double sine;
    double cosine;
};

/** Of an angle in full turns. Without branches, so that loops of it become vectors. */
inline SineCosine sineCosine (double turns)
{
    // The series run over an eighth of a turn at most; doubling the angle twice covers the rest.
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

/** e^x for x from -700 to 700. Without branches as well. */
inline double exponential (double x)
{
    const auto shifted = x * std::numbers::log2e + wholeShift;
    const auto rest = x - (shifted - wholeShift) * std::numbers::ln2;
    // The whole power of two stands in the last bits of the shifted number and moves into the exponent of 1.
    const auto scale = std::bit_cast<double> ((std::bit_cast<std::uint64_t> (shifted) + 1023) << 52);

    // The even and the odd powers apart, so that the processor can work on both at once.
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

/** A level in decibels as a factor. */
inline double linear (double db)
{
    return exponential (db * (std::numbers::ln10 / 20.0));
}

/** In radians, for x >= 0. */
inline double arcTangent (double x)
{
    if (x > 1.0)
        return pi / 2.0 - arcTangent (1.0 / x);

    // Three halvings leave less than 0.1, where the series is short.
    for (int i = 0; i < 3; ++i)
        x /= 1.0 + std::sqrt (1.0 + x * x);
    return 8.0 * x
           * polynomial (
               x * x, -1.0 / 15.0, 1.0 / 13.0, -1.0 / 11.0, 1.0 / 9.0, -1.0 / 7.0, 1.0 / 5.0, -1.0 / 3.0, 1.0);
}

/** e^(i * angle), the angle in full turns. */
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
