#pragma once

#include "engine/ChainStages.h"

#include <array>
#include <atomic>
#include <cstdint>

namespace wrenamp
{

/** How much of each block's real time the processing takes, in percent, as a whole and stage by stage. */
class LoadMeter
{
public:
    /** What is measured beside the stages, which have the slots of their own index. */
    enum Slot : std::size_t
    {
        ampEq = chainStages.size(),
        total,
        slotCount
    };

    /** One point for each thirtieth of a second. */
    static constexpr int historySize = 360;

    using Nanoseconds = std::array<std::int64_t, slotCount>;

    /** Audio thread, at the end of each block. */
    void report (const Nanoseconds& times, int numSamples, double sampleRate) noexcept;

    /** Forgets the worst values, the overruns and the history. */
    void reset() noexcept;

    float getMean (std::size_t slot) const noexcept { return read (mean[slot]); }
    float getWorst (std::size_t slot) const noexcept { return read (worst[slot]); }
    /** The calm figure for the status line. */
    float getSmoothed() const noexcept { return read (smoothed); }
    /** Blocks that took longer than they last. */
    int getOverruns() const noexcept { return overruns.load (std::memory_order_relaxed); }
    /** The worst whole blocks of the last twelve seconds, oldest first. */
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
