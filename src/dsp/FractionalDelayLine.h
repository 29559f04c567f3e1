#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

namespace wrenamp::dsp
{

/** A delay that may lie between two samples, and move. */
class FractionalDelayLine
{
public:
    void prepare (double longestDelay)
    {
        buffer.assign (static_cast<size_t> (std::ceil (longestDelay)) + 2, 0.0f);
        newest = 0;
    }

    void clear() noexcept { std::fill (buffer.begin(), buffer.end(), 0.0f); }

    void push (float sample) noexcept
    {
        newest = newest + 1 == buffer.size() ? 0 : newest + 1;
        buffer[newest] = sample;
    }

    /** The sound of `delay` samples before the newest one: 0 to the longest delay. */
    [[nodiscard]] float read (double delay) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto later = newest >= whole ? newest - whole : newest + buffer.size() - whole;
        const auto earlier = later == 0 ? buffer.size() - 1 : later - 1;
        const auto share = static_cast<float> (delay - static_cast<double> (whole));
        return buffer[later] + share * (buffer[earlier] - buffer[later]);
    }

private:
    std::vector<float> buffer { 0.0f, 0.0f };
    size_t newest = 0;
};

} // namespace wrenamp::dsp
