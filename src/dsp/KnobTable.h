#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

namespace wrenamp::drive
{

/** One value for each position of a knob, 0 to 10. */
using KnobTable = std::array<double, 11>;

/** Index and fraction for interpolating in a KnobTable. */
struct KnobPosition
{
    size_t below;
    double beyond; // 0 to 1, from entry `below` to the next one

    explicit KnobPosition (double knob) noexcept
        : below (std::min<size_t> (static_cast<size_t> (std::clamp (knob, 0.0, 10.0)), 9)),
          beyond (std::clamp (knob, 0.0, 10.0) - static_cast<double> (below))
    {
    }
};

} // namespace wrenamp::drive
