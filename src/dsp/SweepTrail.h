#pragma once

#include "dsp/Smoothing.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <span>

namespace wrenamp::dsp
{

/** History of an effect's modulation over the last second, with a point every 5 ms. The audio thread writes it while
    `wanted` is true, and the interface reads it. */
class SweepTrail
{
public:
    static constexpr std::uint32_t capacity = 256;

    struct Point
    {
        float value = 0.0f;
        bool continuous = false; // false: there is a gap before this point
    };

    /** Set by the display while it is visible. */
    std::atomic<bool> wanted { false };

    // Audio thread

    void prepare (double sampleRate) noexcept
    {
        samplesPerPoint = samplesIn (0.005, sampleRate);
        restart();
    }

    /** Marks a gap: the modulation starts again. */
    void restart() noexcept
    {
        samplesInPoint = 0;
        continuous = false;
    }

    /** Call for every sample. */
    void record (double value) noexcept
    {
        if (++samplesInPoint < samplesPerPoint)
            return;

        samplesInPoint = 0;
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

    /** Returns the number of points since the program started. */
    std::uint32_t getWritten() const noexcept { return written.load (std::memory_order_acquire); }

    /** Copies the newest points, oldest first, and returns their number. Ask for fewer than `capacity`: the audio
        thread may overwrite the oldest points during the copy. */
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
    int samplesInPoint = 0;
    bool continuous = false;
};

} // namespace wrenamp::dsp
