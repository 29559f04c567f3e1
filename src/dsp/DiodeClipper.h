#pragma once

#include "dsp/Vectors.h"

namespace wrenamp::drive
{

inline constexpr double saturationAmperes = 2.52e-9;
inline constexpr double thermalVolts = 0.0452892; // times the emission coefficient

/** Solves for the voltage across a resistor and two antiparallel diodes, all in parallel, when `current` flows through
    them: current = conductance * voltage + e^voltage - e^-voltage. All values are positive, and normalised to the
    saturation current and the thermal voltage of the diodes. */
template <typename V>
WREN_INLINE inline void clip (const V& current, const V& conductance, V& voltage) noexcept
{
    const V clamped = current < 1e12f ? current : V {} + 1e12f; // keeps the exponentials finite

    // Start from an upper bound: the voltage across the diodes alone or the resistor alone, whichever is smaller. A
    // logarithm with two correct digits is enough for that.
    const V argument = 1.0f + clamped;
    const V mantissa = (V) (((dsp::IntegersOf<V>) argument & 0x007fffff) | 0x3f800000);
    const V exponent = __builtin_convertvector(((dsp::IntegersOf<V>) argument >> 23) - 127, V);
    const V diodes = 0.6931472f * (exponent + ((-0.33f * mantissa + 2.0f) * mantissa - 1.66f));
    const V resistor = clamped / conductance;
    voltage = diodes < resistor ? diodes : resistor;

    for (int step = 0; step < 2; ++step)
    {
        constexpr auto roundingShift = 12582912.0f; // 1.5 * 2^23: leaves the nearest integer in the lowest bits
        const V octaves = voltage * 1.442695041f, shifted = octaves + roundingShift;
        const V r = octaves - (shifted - roundingShift), r2 = r * r;
        const V even = 1.0f + r2 * (0.2402265f + r2 * 9.618129e-3f);
        const V odd = r * (0.6931472f + r2 * (5.550411e-2f + r2 * 1.333356e-3f));
        const dsp::IntegersOf<V> power = (dsp::IntegersOf<V>) shifted << 23;
        const V growing = (V) ((dsp::IntegersOf<V>) (even + odd) + power);
        const V falling = (V) ((dsp::IntegersOf<V>) (even - odd) - power);

        // Householder's method of the third order: the derivatives are sums of the same exponentials.
        const V difference = growing - falling, sum = growing + falling;
        const V error = conductance * voltage + difference - clamped, slope = conductance + sum;
        const V errorTimesCurvature = error * difference;
        voltage -= error * (slope * slope - 0.5f * errorTimesCurvature)
                   / (slope * (slope * slope - errorTimesCurvature) + error * error * sum * (1.0f / 6.0f));
    }
}

} // namespace wrenamp::drive
