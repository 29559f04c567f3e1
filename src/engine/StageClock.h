#pragma once

#include "engine/LoadMeter.h"

#include <chrono>

namespace wrenamp
{

/** Takes the time of each stage during one block. */
class StageClock
{
    using Clock = std::chrono::steady_clock;

public:
    /** Counts for its slot from here to the end of its scope. */
    class Running
    {
    public:
        explicit Running (std::int64_t& timeToRaise) noexcept : time (timeToRaise) {}
        ~Running() { time += (Clock::now() - start) / std::chrono::nanoseconds (1); }
        Running (const Running&) = delete;
        Running& operator= (const Running&) = delete;

    private:
        std::int64_t& time;
        Clock::time_point start = Clock::now();
    };

    [[nodiscard]] Running measure (Stage stage) noexcept { return Running (times[indexOf (stage)]); }
    [[nodiscard]] Running measure (LoadMeter::Slot slot) noexcept { return Running (times[slot]); }

    const LoadMeter::Nanoseconds& getTimes() const noexcept { return times; }

private:
    LoadMeter::Nanoseconds times {};
};

} // namespace wrenamp
