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
    size_t index;
    double fraction; // 0 to 1, from entry `index` to the next one

    explicit KnobPosition (double knob) noexcept
        : index (std::min<size_t> (static_cast<size_t> (std::clamp (knob, 0.0, 10.0)), 9)),
          fraction (std::clamp (knob, 0.0, 10.0) - static_cast<double> (index))
    {
    }
};

} // namespace wrenamp::drive
