#pragma once

#include <array>
#include <atomic>
#include <vector>

namespace wrenamp
{

/** The last three seconds of the amplifier's input and output, as columns of a scrolling waveform display. The output
    is scaled to the recent loudness of the input, so that both are visible at any gain. */
class LevelHistory
{
public:
    static constexpr int maxColumns = 4096;

    /** The lowest and highest sample of each signal. */
    struct Column
    {
        float outputMin = 0.0f;
        float outputMax = 0.0f;
        float inputMin = 0.0f;
        float inputMax = 0.0f;

        bool operator== (const Column&) const = default;
    };

    /** Call only while audio is stopped. */
    void prepare (double newSampleRate) noexcept;

    /** Audio thread only. */
    void write (const float* input, const float* output, int numSamples) noexcept;

    /** For the interface: sets the number of columns. The next block then starts a new history. */
    void request (int numColumns) noexcept;

    /** Copies the complete columns, oldest first. `nextFilled` is the filled part of the next column, 0 to 1. Returns
        false while no column is complete, and after request() until the next block. */
    [[nodiscard]] bool read (std::vector<Column>& columns, float& nextFilled) const;

private:
    struct SharedColumn
    {
        std::atomic<float> outputMin, outputMax, inputMin, inputMax;

        void store (const Column&) noexcept;
        Column load() const noexcept;
    };

    void restart (int numColumns) noexcept;
    void scaleOutput() noexcept;

    std::array<SharedColumn, maxColumns> columns {};
    std::atomic<int> wantedColumns { 0 }; // 0 before the first request
    std::atomic<int> count { 0 };
    std::atomic<int> completeColumns { 0 }; // since the start, kept below 2 * `count`
    std::atomic<int> samplesInColumn { 0 }; // in the column being filled
    std::atomic<int> samplesPerColumn { 1 };

    Column current;
    double inputEnergy = 0.0, outputEnergy = 0.0; // of the last seconds, with exponential decay
    double sampleRate = 48000.0;
};

} // namespace wrenamp
