#pragma once

#include "analysis/PolyReading.h"
#include "tables/Tunings.h"

#include <array>

namespace wrenamp::analysis
{

/** Target frequencies of the open strings of a tuning. */
struct StringTargets
{
    int count = 0;
    std::array<double, mostStrings> hz {};
    std::array<int, mostStrings> order {}; // string indices, lowest target first
    double harmonicLimitHz = 0.0;          // partials above it are not used to measure strings

    /** Returns the highest frequency to analyse at this sample rate. */
    double bandTopHz (double sampleRate) const noexcept;

    /** Returns a reading that holds only the targets. */
    PolyReading emptyReading() const noexcept;
};

StringTargets tunerStringTargets (const Tuning&, double referenceHz);

} // namespace wrenamp::analysis
