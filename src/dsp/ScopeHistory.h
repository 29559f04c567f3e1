#pragma once

#include "dsp/SignalTaps.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <span>

namespace wrenamp::compressor
{

/** The levels of the compressor during the last seconds, with a point every 5 ms. The audio thread writes them, the
    interface reads them. */
class ScopeHistory
{
public:
    static constexpr int capacity = 1024;

    /** The largest levels (linear) and the lowest gain within 5 ms. */
    struct Point
    {
        float input = 0.0f;
        float output = 0.0f;
        float gainDb = 0.0f;
        float wet = 0.0f;
        bool continuous = false; // false: the first point after the taps have restarted
    };

    struct Reading
    {
        int numPoints = 0;
        std::uint32_t written = 0; // points since the program started; unchanged if there is nothing new to draw
    };

    void prepare (double sampleRate) noexcept;

    /** Audio thread. Adds no points during long silence, so that the display stands still in a pause. */
    void push (const SignalTaps& taps) noexcept;

    /** Any other thread: copies the newest points, oldest first. */
    [[nodiscard]] Reading read (std::span<Point> points) const noexcept;

private:
    /** Level of one signal: peak or root mean square. */
    struct Meter
    {
        float meanSquare = 0.0f;
        float loudest = 0.0f;

        void track (float sample, float coefficient, bool rms) noexcept;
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
    float rmsCoefficient = 0.0f;
    int silentPoints = 0;
    bool continuous = false;
};

} // namespace wrenamp::compressor
