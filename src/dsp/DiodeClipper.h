#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace wrenamp::drive
{

/** What lies across the feedback resistor. */
enum class Diodes
{
    pair,      // one each way
    unevenPair // two in a row one way, one the other
};

inline constexpr double saturationAmperes = 2.52e-9;
inline constexpr double thermalVolts = 0.0452892; // times the emission coefficient

/** No search for the diodes' voltage ever needs to leave these. */
struct ClipBounds
{
    double low, high;
};

inline ClipBounds clipBounds (Diodes diodes, double current, double resistance) noexcept
{
    const auto unclipped = current * resistance;
    ClipBounds bounds { std::min (unclipped, 0.0), std::max (unclipped, 0.0) };
    if (std::abs (unclipped) <= 0.2)
        return bounds;

    // What the diodes would take if the resistor were not there.
    auto alone = 0.0;
    if (diodes == Diodes::pair)
        alone = thermalVolts * std::asinh (current / (2.0 * saturationAmperes));
    else if (current > 0.0)
        alone = 2.0 * thermalVolts * std::log1p (current / saturationAmperes);
    else
        alone = -thermalVolts * std::log1p (-current / saturationAmperes);

    if (current > 0.0)
        bounds.high = std::min (bounds.high, alone);
    else
        bounds.low = std::max (bounds.low, alone);
    return bounds;
}

struct Exponentials
{
    double growing, falling; // e^x and e^-x
};

/** Both at once and to eleven digits. The search waits for these in every step, so they are short and need no call. */
inline Exponentials exponentials (double x) noexcept
{
    const auto limited = std::clamp (x, -80.0, 80.0);

    // Adding this leaves the nearest whole number in the lowest bits.
    constexpr auto roundingShift = 6755399441055744.0;
    const auto shifted = limited * std::numbers::log2e + roundingShift;
    const auto power = std::bit_cast<std::int64_t> (shifted);
    const auto r = limited - (shifted - roundingShift) * std::numbers::ln2;

    // Constants that are multiplied: a division would take longer than all the rest.
    const auto r2 = r * r, r4 = r2 * r2;
    const auto even = (1.0 + r2 * 0.5) + r4 * ((1.0 / 24.0 + r2 * (1.0 / 720.0)) + r4 * (1.0 / 40320.0));
    const auto odd =
        r * ((1.0 + r2 * (1.0 / 6.0)) + r4 * ((1.0 / 120.0 + r2 * (1.0 / 5040.0)) + r4 * (1.0 / 362880.0)));
    const auto powerOfTwo = [] (std::int64_t exponent) { return std::bit_cast<double> ((exponent + 1023) << 52); };
    return { (even + odd) * powerOfTwo (power), (even - odd) * powerOfTwo (-power) };
}

/** One step of Newton's method towards the voltage at which resistor and diodes carry the current together. */
inline double newtonStep (Diodes diodes, double current, double conductance, double voltage) noexcept
{
    constexpr auto steepness = saturationAmperes / thermalVolts;
    const auto each = exponentials (voltage * (1.0 / thermalVolts));
    const auto forward = diodes == Diodes::pair ? each.growing : exponentials (voltage * (0.5 / thermalVolts)).growing;
    const auto forwardSlope = diodes == Diodes::pair ? forward : forward / 2.0;

    const auto error = saturationAmperes * (forward - each.falling) + voltage * conductance - current;
    return voltage - error / (steepness * (forwardSlope + each.falling) + conductance);
}

inline double
clipWithin (ClipBounds bounds, Diodes diodes, double current, double conductance, double previous) noexcept
{
    const auto start = std::clamp (previous, bounds.low, bounds.high);
    const auto voltage = newtonStep (diodes, current, conductance, start);
    if (voltage >= bounds.low && voltage <= bounds.high)
        return voltage;

    const auto violated = voltage > bounds.high ? bounds.high : bounds.low;
    return std::clamp (newtonStep (diodes, current, conductance, violated), bounds.low, bounds.high);
}

/** Brings the voltage across resistor and diodes closer to where it belongs, starting from the one before. */
inline double clip (Diodes diodes, double current, double resistance, double previous) noexcept
{
    return clipWithin (clipBounds (diodes, current, resistance), diodes, current, 1.0 / resistance, previous);
}

} // namespace wrenamp::drive
