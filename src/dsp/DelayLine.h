#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace wrenamp::dsp
{

/** A whole-sample delay of fixed capacity. */
struct DelayLine
{
    std::vector<float> buffer = { 0.0f }; // maximumDelay + 1 samples
    int maximumDelay = 0;
    int delay = 0; // at most maximumDelay
    int writeIndex = 0;

    /** Stores a sample and returns the one that came `delay` samples earlier. */
    float push (float sample) noexcept
    {
        buffer[static_cast<size_t> (writeIndex)] = sample;
        const auto readIndex = writeIndex >= delay ? writeIndex - delay : writeIndex - delay + maximumDelay + 1;
        writeIndex = writeIndex == maximumDelay ? 0 : writeIndex + 1;
        return buffer[static_cast<size_t> (readIndex)];
    }

    void clear() noexcept
    {
        std::fill (buffer.begin(), buffer.end(), 0.0f);
        writeIndex = 0;
    }
};

/** Allocates one empty line per channel, with a delay of 0. */
inline void prepareLines (std::vector<DelayLine>& lines, int numChannels, int maximumDelay)
{
    const DelayLine line { std::vector<float> (static_cast<size_t> (maximumDelay) + 1), maximumDelay, 0, 0 };
    lines.assign (static_cast<size_t> (numChannels), line);
}

} // namespace wrenamp::dsp
