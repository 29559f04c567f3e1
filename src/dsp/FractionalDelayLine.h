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
        buffer.assign (static_cast<size_t> (std::ceil (longestDelay)) + 4, 0.0f);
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
        const auto share = static_cast<float> (delay - static_cast<double> (whole));
        const auto later = samplesAgo (whole), earlier = samplesAgo (whole + 1);
        return later + share * (earlier - later);
    }

    /** The same along a curve, which keeps the treble while the delay moves. From 1 sample on. */
    [[nodiscard]] float readSmooth (double delay) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto share = static_cast<float> (delay - static_cast<double> (whole));
        const auto a = samplesAgo (whole - 1), b = samplesAgo (whole);
        const auto c = samplesAgo (whole + 1), d = samplesAgo (whole + 2);
        const auto slope = 0.5f * (c - a);
        const auto bend = a - 2.5f * b + 2.0f * c - 0.5f * d;
        const auto twist = 0.5f * (d - a) + 1.5f * (b - c);
        return ((twist * share + bend) * share + slope) * share + b;
    }

private:
    [[nodiscard]] float samplesAgo (size_t count) const noexcept
    {
        return buffer[newest >= count ? newest - count : newest + buffer.size() - count];
    }

    std::vector<float> buffer = std::vector<float> (4);
    size_t newest = 0;
};

} // namespace wrenamp::dsp
