#pragma once

#include <algorithm>
#include <cmath>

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

/** One step of Newton's method towards the voltage at which resistor and diodes carry the current together. */
inline double newtonStep (Diodes diodes, double current, double conductance, double voltage) noexcept
{
    const auto exponential = [] (double x) { return std::exp (std::clamp (x, -80.0, 80.0)); };
    constexpr auto steepness = saturationAmperes / thermalVolts;

    if (diodes == Diodes::pair)
    {
        const auto forward = exponential (voltage / thermalVolts), backward = 1.0 / forward;
        const auto error = saturationAmperes * (forward - backward) + voltage * conductance - current;
        return voltage - error / (steepness * (forward + backward) + conductance);
    }

    const auto forward = exponential (voltage / (2.0 * thermalVolts)), backward = exponential (-voltage / thermalVolts);
    const auto error = saturationAmperes * (forward - backward) + voltage * conductance - current;
    return voltage - error / (steepness * (0.5 * forward + backward) + conductance);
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
