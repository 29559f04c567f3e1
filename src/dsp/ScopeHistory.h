#pragma once

#include "dsp/SignalTaps.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <span>

namespace wrenamp::compressor
{

/** The last seconds of the compressor's levels, a point every 5 ms. The audio thread writes, the interface reads. */
class ScopeHistory
{
public:
    static constexpr int capacity = 1024;

    /** Levels are linear and the largest of the point; the gain is the lowest. */
    struct Point
    {
        float input = 0.0f;
        float output = 0.0f;
        float gainDb = 0.0f;
        float wet = 0.0f;
        bool continuous = false; // false: the first one since the last restart
    };

    struct Reading
    {
        int numPoints = 0;
        std::uint32_t written = 0; // points since the program started: tells an old picture from a new one
    };

    void prepare (double sampleRate) noexcept;

    /** Audio thread. Long silences leave no points, so that the picture stays during a pause. */
    void push (const SignalTaps& taps) noexcept;

    /** Any other thread: copies the newest points, the oldest of them first. */
    [[nodiscard]] Reading read (std::span<Point> points) const noexcept;

private:
    /** Level of one signal: peak or root mean square. */
    struct Meter
    {
        float meanSquare = 0.0f;
        float loudest = 0.0f;

        void take (float sample, float weight, bool rms) noexcept;
    };

    struct Slot
    {
        std::atomic<float> input { 0.0f }, output { 0.0f }, gainDb { 0.0f }, wet { 0.0f };
        std::atomic<bool> continuous { false };
    };

    void restart() noexcept;
    void finishPoint() noexcept;
    void write() noexcept;

    std::array<Slot, capacity> slots;
    std::atomic<std::uint32_t> written { 0 };

    Meter input, output, wet;
    float lowestGainDb = 0.0f;
    int samplesInPoint = 0;
    int samplesPerPoint = 240;
    float share = 0.0f;
    int silentPoints = 0;
    bool continuous = false;
};

} // namespace wrenamp::compressor
