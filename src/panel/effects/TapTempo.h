#pragma once

#include <deque>
#include <optional>

namespace wrenamp
{

/** Calculates the tempo of the last few taps. */
class TapTempo
{
public:
    static constexpr double longestPauseMs = 2000.0; // a tap after a longer pause starts a new tempo

    bool isFirstTap (double nowMs) const noexcept { return ! lastMs || nowMs - *lastMs > longestPauseMs; }

    /** Adds a tap. Returns the tempo in BPM, or nothing after the first tap. */
    std::optional<int> tap (double nowMs);

private:
    std::optional<double> lastMs;
    std::deque<double> intervalsMs;
};

} // namespace wrenamp
