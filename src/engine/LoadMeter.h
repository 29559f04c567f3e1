#pragma once

#include "engine/ChainStages.h"

#include <array>
#include <atomic>
#include <cstdint>

namespace wrenamp
{

/** Measures the processing time of each block and its stages, in percent of the block's duration. */
class LoadMeter
{
public:
    /** The slots after those of the stages. The slot of a stage is indexOf (stage). */
    enum Slot : std::size_t
    {
        ampEq = chainStages.size(),
        total,
        slotCount
    };

    /** The number of points in the history, 30 for each second. */
    static constexpr int historySize = 360;

    using Nanoseconds = std::array<std::int64_t, slotCount>;

    /** Audio thread only. Call at the end of each block. */
    void report (const Nanoseconds& times, int numSamples, double sampleRate) noexcept;

    /** Resets the worst values, the overruns and the history. */
    void reset() noexcept;

    float getMean (std::size_t slot) const noexcept { return read (mean[slot]); }
    float getWorst (std::size_t slot) const noexcept { return read (worst[slot]); }
    /** Smoothed total for the status line. */
    float getSmoothed() const noexcept { return read (smoothed); }
    /** Number of blocks whose processing took longer than their duration. */
    int getOverruns() const noexcept { return overruns.load (std::memory_order_relaxed); }
    /** The highest totals of the last twelve seconds, oldest first. */
    std::array<float, historySize> getHistory() const noexcept;

private:
    static float read (const std::atomic<float>& value) noexcept { return value.load (std::memory_order_relaxed); }

    std::array<std::atomic<float>, slotCount> mean {};
    std::array<std::atomic<float>, slotCount> worst {};
    std::array<std::atomic<float>, historySize> history {};
    std::atomic<int> newest { 0 };
    std::atomic<int> overruns { 0 };
    std::atomic<float> smoothed { 0.0f };

    float intervalWorst = 0.0f;
    int intervalSamples = 0;
};

} // namespace wrenamp
