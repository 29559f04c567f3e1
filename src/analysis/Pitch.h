#pragma once

#include <cmath>
#include <numbers>

namespace wrenamp::analysis
{

constexpr double fullTurn = 2.0 * std::numbers::pi;

/** How far the first frequency lies above the second. */
inline double centsBetween (double hz, double referenceHz) noexcept
{
    return 1200.0 * std::log2 (hz / referenceHz);
}

/** Of a MIDI note; fractions are welcome. */
inline double noteToHz (double note, double referenceHz) noexcept
{
    return referenceHz * std::exp2 ((note - 69.0) / 12.0);
}

} // namespace wrenamp::analysis
