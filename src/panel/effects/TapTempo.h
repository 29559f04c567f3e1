#pragma once

#include <deque>
#include <optional>

namespace wrenamp
{

/** Counts a tempo from the last few taps. */
class TapTempo
{
public:
    static constexpr double longestPauseMs = 2000.0; // a later tap begins anew

    bool beginsAnew (double nowMs) const noexcept { return ! lastMs || nowMs - *lastMs > longestPauseMs; }

    /** The tempo so far in BPM; nothing after the first tap. */
    std::optional<int> tap (double nowMs);

private:
    std::optional<double> lastMs;
    std::deque<double> intervalsMs;
};

} // namespace wrenamp
