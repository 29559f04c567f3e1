#pragma once

#include <cmath>
#include <numbers>

namespace wrenamp::analysis
{

constexpr double twoPi = 2.0 * std::numbers::pi;

/** Returns the interval from `referenceHz` up to `hz` in cents. */
inline double centsBetween (double hz, double referenceHz) noexcept
{
    return 1200.0 * std::log2 (hz / referenceHz);
}

/** Returns the frequency of a MIDI note, which may be fractional. `referenceHz` is the frequency of A4. */
inline double noteToHz (double note, double referenceHz) noexcept
{
    return referenceHz * std::exp2 ((note - 69.0) / 12.0);
}

} // namespace wrenamp::analysis
