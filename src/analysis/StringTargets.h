#pragma once

#include "analysis/PolyReading.h"
#include "tables/Tunings.h"

#include <array>

namespace wrenamp::analysis
{

/** What the open strings of a tuning should sound like. */
struct StringTargets
{
    int count = 0;
    std::array<double, mostStrings> hz {};
    std::array<int, mostStrings> order {}; // string indices, lowest target first
    double harmonicLimitHz = 0.0;          // above it, partials say too little about their strings

    /** The highest frequency that is worth looking at in a signal of this rate. */
    double bandTopHz (double sampleRate) const noexcept;

    /** A reading that has heard nothing yet. */
    PolyReading emptyReading() const noexcept;
};

StringTargets tunerStringTargets (const Tuning&, double referenceHz);

} // namespace wrenamp::analysis
