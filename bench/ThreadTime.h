#pragma once

#include <ctime>

namespace wrenamp::bench
{

/** How long this thread worked. What else the machine does meanwhile does not count. */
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
