#pragma once

#include <ctime>

namespace wrenamp::bench
{

/** Runs `work` and returns the processor time that the calling thread spent on it. The time in which other programs
    used the processor is not included. */
template <typename Work>
double secondsOf (const Work& work)
{
    const auto now = []
    {
        timespec time {};
        clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double> (time.tv_sec) + 1.0e-9 * static_cast<double> (time.tv_nsec);
    };
    const auto start = now();
    work();
    return now() - start;
}

} // namespace wrenamp::bench
