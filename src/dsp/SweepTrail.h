#pragma once

#include "dsp/Smoothing.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <span>

namespace wrenamp::dsp
{

/** Where the sweep of an effect went during the last second, a point every 5 ms. The audio thread writes while a
   picture wants it, the interface reads. */
class SweepTrail
{
public:
    static constexpr std::uint32_t capacity = 256;

    struct Point
    {
        float value = 0.0f;
        bool continuous = false; // false: the sweep was not followed right before this point
    };

    /** Set by the picture while it shows. */
    std::atomic<bool> wanted { false };

    // Audio thread

    void prepare (double sampleRate) noexcept
    {
        samplesPerPoint = samplesIn (0.005, sampleRate);
        restart();
    }

    /** The sweep begins anew. */
    void restart() noexcept
    {
        sinceLast = 0;
        continuous = false;
    }

    /** For every sample. */
    void follow (double value) noexcept
    {
        if (++sinceLast < samplesPerPoint)
            return;

        sinceLast = 0;
        const auto isWanted = wanted.load (std::memory_order_relaxed);
        if (isWanted)
        {
            const auto count = written.load (std::memory_order_relaxed);
            points[count % capacity].store ({ static_cast<float> (value), continuous }, std::memory_order_relaxed);
            written.store (count + 1, std::memory_order_release);
        }
        continuous = isWanted;
    }

    // Interface

    /** Points since the program started. */
    std::uint32_t getWritten() const noexcept { return written.load (std::memory_order_acquire); }

    /** Copies the newest points, the oldest of them first, and tells how many there are. A second passes before a point
        is written over: ask for less than all of them. */
    int read (std::span<Point> newest) const noexcept
    {
        const auto end = written.load (std::memory_order_acquire);
        const auto count = std::min ({ end, capacity, static_cast<std::uint32_t> (newest.size()) });
        for (std::uint32_t i = 0; i < count; ++i)
            newest[i] = points[(end - count + i) % capacity].load (std::memory_order_relaxed);
        return static_cast<int> (count);
    }

private:
    std::array<std::atomic<Point>, capacity> points {};
    std::atomic<std::uint32_t> written { 0 };
    int samplesPerPoint = 240;
    int sinceLast = 0;
    bool continuous = false;
};

} // namespace wrenamp::dsp
