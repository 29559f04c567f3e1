#pragma once

#include "engine/LoadMeter.h"

#include <chrono>
#include <utility>

namespace wrenamp
{

/** Takes the time of each stage during one block. What little happens between two stages counts for the later one. */
class StageClock
{
    using Clock = std::chrono::steady_clock;

public:
    /** Counts for its slot up to the end of its scope. One must have ended before the next begins. */
    class Running
    {
    public:
        Running (StageClock& clockToUse, std::size_t slotToRaise) noexcept : clock (clockToUse), slot (slotToRaise) {}
        ~Running()
        {
            const auto before = std::exchange (clock.latest, Clock::now());
            clock.times[slot] += (clock.latest - before) / std::chrono::nanoseconds (1);
        }
        Running (const Running&) = delete;
        Running& operator= (const Running&) = delete;

    private:
        StageClock& clock;
        const std::size_t slot;
    };

    [[nodiscard]] Running measure (Stage stage) noexcept { return { *this, indexOf (stage) }; }
    [[nodiscard]] Running measure (LoadMeter::Slot slot) noexcept { return { *this, slot }; }

    /** At the end of the block. */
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
