#pragma once

#include <array>
#include <atomic>
#include <vector>

namespace wrenamp
{

/** Three seconds of what went into the amplifier and came out of it, as columns of a scrolling picture. The output is
    drawn as loud as the input was lately, so that both are seen at any setting of the gain. */
class LevelHistory
{
public:
    static constexpr int maxColumns = 4096;

    /** The range that each signal covered. */
    struct Column
    {
        float outputMin = 0.0f;
        float outputMax = 0.0f;
        float inputMin = 0.0f;
        float inputMax = 0.0f;

        bool operator== (const Column&) const = default;
    };

    /** While no block runs. */
    void prepare (double newSampleRate) noexcept;

    /** Audio thread. */
    void write (const float* input, const float* output, int numSamples) noexcept;

    /** Interface: how many columns the picture has. The next block starts anew with them. */
    void request (int numColumns) noexcept;

    /** Copies the finished columns, oldest first, and tells how far the next one is filled, 0 to 1. False while there
        is none, or while a request waits for its first block. */
    [[nodiscard]] bool read (std::vector<Column>& columns, float& nextFilled) const;

private:
    struct SharedColumn
    {
        std::atomic<float> outputMin, outputMax, inputMin, inputMax;

        void store (const Column&) noexcept;
        Column load() const noexcept;
    };

    void restart (int numColumns) noexcept;
    void matchOutput() noexcept;

    std::array<SharedColumn, maxColumns> columns {};
    std::atomic<int> wanted { 0 }; // 0: nobody looks
    std::atomic<int> count { 0 };
    std::atomic<int> finished { 0 }; // since the start, kept below twice the count
    std::atomic<int> gathered { 0 }; // samples in the column being filled
    std::atomic<int> samplesPerColumn { 1 };

    Column current;
    double inputEnergy = 0.0, outputEnergy = 0.0; // of the last seconds, older samples counting less
    double sampleRate = 48000.0;
};

} // namespace wrenamp
