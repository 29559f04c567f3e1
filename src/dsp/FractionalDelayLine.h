#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

namespace wrenamp::dsp
{

/** Delay line for fractional delays, which may change while it plays. */
class FractionalDelayLine
{
public:
    void prepare (double longestDelay)
    {
        buffer.assign (static_cast<size_t> (std::ceil (longestDelay)) + 4, 0.0f);
        newest = 0;
    }

    void clear() noexcept { std::fill (buffer.begin(), buffer.end(), 0.0f); }

    /** Clears only the latest samples, which is much faster for a long line. */
    void clearLatest (size_t count) noexcept
    {
        const auto untilNewest = std::min (count, newest + 1);
        const auto beforeThem = std::min (count, buffer.size()) - untilNewest;
        std::fill_n (buffer.begin() + static_cast<std::ptrdiff_t> (newest + 1 - untilNewest), untilNewest, 0.0f);
        std::fill_n (buffer.rbegin(), beforeThem, 0.0f);
    }

    /** Multiplies the stored samples by the gain. */
    void scale (float gain) noexcept
    {
        for (auto& sample : buffer)
            sample *= gain;
    }

    void push (float sample) noexcept
    {
        newest = newest + 1 == buffer.size() ? 0 : newest + 1;
        buffer[newest] = sample;
    }

    /** Returns the signal `delay` samples before the newest one, with linear interpolation. `delay` is at least 0. */
    [[nodiscard]] float read (double delay) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto share = static_cast<float> (delay - static_cast<double> (whole));
        const auto later = samplesAgo (whole), earlier = samplesAgo (whole + 1);
        return later + share * (earlier - later);
    }

    /** Like read(), but with cubic interpolation, which keeps more of the treble. `delay` is at least 1. */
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

    /** Pushes a block, which must not be longer than the line. */
    void push (const float* samples, size_t count) noexcept
    {
        const auto start = newest + 1 == buffer.size() ? 0 : newest + 1;
        const auto untilEnd = std::min (count, buffer.size() - start);
        std::copy_n (samples, untilEnd, buffer.begin() + static_cast<std::ptrdiff_t> (start));
        std::copy_n (samples + untilEnd, count - untilEnd, buffer.begin());
        newest = untilEnd < count ? count - untilEnd - 1 : start + count - 1;
    }

    /** Reads a block: samples[i] is read (delay - i). `samples` must have room for `count` + 1 values. */
    void readBlock (double delay, float* samples, size_t count) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto share = static_cast<float> (delay - static_cast<double> (whole));
        copy (whole + 1, samples, count + 1);
        for (size_t i = 0; i < count; ++i)
            samples[i] = samples[i + 1] + share * (samples[i] - samples[i + 1]);
    }

    /** Copies a block that starts `ago` samples before the newest one. */
    void copy (size_t ago, float* samples, size_t count) const noexcept
    {
        const auto start = newest >= ago ? newest - ago : newest + buffer.size() - ago;
        const auto untilEnd = std::min (count, buffer.size() - start);
        const auto first = buffer.begin() + static_cast<std::ptrdiff_t> (start);
        std::copy_n (buffer.begin(), count - untilEnd, std::copy_n (first, untilEnd, samples));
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
