#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

namespace wrenamp::dsp
{

/** Delay line for fractional delays, which may change while it plays. A line of several seconds can be cleared and
    scaled within one short block: its buffer consists of sections, each with a gain that is applied on reading. */
class FractionalDelayLine
{
public:
    void prepare (double longestDelay)
    {
        // One more section than needed: the first new sample in a section resets the gain of the whole section, which
        // makes the old samples in the rest of the section invalid.
        const auto numSections = static_cast<size_t> (std::ceil (longestDelay) + 4.0) / sectionLength + 2;
        buffer.assign (numSections * sectionLength, 0.0f);
        gains.assign (numSections, 1.0f);
        newest = 0;
    }

    void clear() noexcept
    {
        std::fill (gains.begin(), gains.end(), 0.0f);
        newest = buffer.size() - 1;
        push (0.0f);
    }

    /** Multiplies the stored samples by the gain. */
    void scale (float gain) noexcept
    {
        constexpr auto highest = 1.0e15f; // an infinite gain would turn silence into NaN
        for (auto& sectionGain : gains)
            sectionGain = std::min (sectionGain * gain, highest);

        // The gain of the section that is being filled must be 1.
        const auto first = newest - newest % sectionLength;
        for (auto i = first; i <= newest; ++i)
            buffer[i] *= gain;
        gains[first / sectionLength] = 1.0f;
    }

    void push (float sample) noexcept
    {
        newest = newest + 1 == buffer.size() ? 0 : newest + 1;
        buffer[newest] = sample;
        gains[newest / sectionLength] = 1.0f;
    }

    /** Returns the signal `delay` samples before the newest one, with linear interpolation. `delay` is at least 0. */
    [[nodiscard]] float read (double delay) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto fraction = static_cast<float> (delay - static_cast<double> (whole));
        const auto later = samplesAgo (whole), earlier = samplesAgo (whole + 1);
        return later + fraction * (earlier - later);
    }

    /** Like read(), but with cubic interpolation, which keeps more of the treble. `delay` is at least 1. */
    [[nodiscard]] float readSmooth (double delay) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto fraction = static_cast<float> (delay - static_cast<double> (whole));
        const auto a = samplesAgo (whole - 1), b = samplesAgo (whole);
        const auto c = samplesAgo (whole + 1), d = samplesAgo (whole + 2);
        const auto linear = 0.5f * (c - a);
        const auto quadratic = a - 2.5f * b + 2.0f * c - 0.5f * d;
        const auto cubic = 0.5f * (d - a) + 1.5f * (b - c);
        return ((cubic * fraction + quadratic) * fraction + linear) * fraction + b;
    }

    /** Pushes a block, which must not be longer than the line. */
    void push (const float* samples, size_t count) noexcept
    {
        for (size_t length = 0; count > 0; count -= length, samples += length)
        {
            const auto start = newest + 1 == buffer.size() ? 0 : newest + 1;
            length = std::min (count, sectionLength - start % sectionLength);
            std::copy_n (samples, length, buffer.begin() + static_cast<std::ptrdiff_t> (start));
            gains[start / sectionLength] = 1.0f;
            newest = start + length - 1;
        }
    }

    /** Reads a block: samples[i] is read (delay - i). `samples` must have room for `count` + 1 values. */
    void readBlock (double delay, float* samples, size_t count) const noexcept
    {
        const auto whole = static_cast<size_t> (delay);
        const auto fraction = static_cast<float> (delay - static_cast<double> (whole));
        copy (whole + 1, samples, count + 1);
        for (size_t i = 0; i < count; ++i)
            samples[i] = samples[i + 1] + fraction * (samples[i] - samples[i + 1]);
    }

    /** Copies a block whose first sample came `ago` samples before the newest one. */
    void copy (size_t ago, float* samples, size_t count) const noexcept
    {
        auto start = indexOf (ago);
        for (size_t length = 0; count > 0; count -= length, samples += length)
        {
            length = std::min (count, sectionLength - start % sectionLength);
            const auto gain = gains[start / sectionLength];
            for (size_t i = 0; i < length; ++i)
                samples[i] = apply (gain, buffer[start + i]);
            start = start + length == buffer.size() ? 0 : start + length;
        }
    }

private:
    static constexpr size_t sectionLength = 256;

    [[nodiscard]] size_t indexOf (size_t ago) const noexcept
    {
        return newest >= ago ? newest - ago : newest + buffer.size() - ago;
    }
    [[nodiscard]] float samplesAgo (size_t count) const noexcept
    {
        const auto index = indexOf (count);
        return apply (gains[index / sectionLength], buffer[index]);
    }
    /** Returns 0 for a gain of 0, even if the sample is NaN: the line is also cleared after an overflow. */
    [[nodiscard]] static float apply (float gain, float sample) noexcept { return gain == 0.0f ? 0.0f : gain * sample; }

    std::vector<float> buffer = std::vector<float> (sectionLength);
    std::vector<float> gains = std::vector<float> (1);
    size_t newest = 0;
};

} // namespace wrenamp::dsp
