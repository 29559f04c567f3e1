#pragma once

#include "engine/LoadMeter.h"

#include <chrono>
#include <utility>

namespace wrenamp
{

/** Measures the processing time of each stage in one block. The time between two stages counts for the later one. */
class StageClock
{
    using Clock = std::chrono::steady_clock;

public:
    /** Scoped timer: when destroyed, adds the time since the previous timer ended to its slot. Do not nest timers. */
    class ScopedTimer
    {
    public:
        ScopedTimer (StageClock& clockToUse, std::size_t slotToRaise) noexcept : clock (clockToUse), slot (slotToRaise)
        {
        }
        ~ScopedTimer()
        {
            const auto before = std::exchange (clock.latest, Clock::now());
            clock.times[slot] += (clock.latest - before) / std::chrono::nanoseconds (1);
        }
        ScopedTimer (const ScopedTimer&) = delete;
        ScopedTimer& operator= (const ScopedTimer&) = delete;

    private:
        StageClock& clock;
        const std::size_t slot;
    };

    [[nodiscard]] ScopedTimer measure (Stage stage) noexcept { return { *this, indexOf (stage) }; }
    [[nodiscard]] ScopedTimer measure (LoadMeter::Slot slot) noexcept { return { *this, slot }; }

    /** Call at the end of the block. Returns the times of all slots, including the total. */
    const LoadMeter::Nanoseconds& finish() noexcept
    {
        times[LoadMeter::total] = (Clock::now() - start) / std::chrono::nanoseconds (1);
        return times;
    }

private:
    const Clock::time_point start = Clock::now();
    Clock::time_point latest = start;
    LoadMeter::Nanoseconds times {};
};

} // namespace wrenamp
