#pragma once

#include <functional>
#include <span>

namespace wrenamp::test
{

/** An effect that is ready to play at 48 kHz, with two channels and blocks of up to `largestBlock` samples. */
struct PlayableStage
{
    static constexpr double sampleRate = 48000.0;
    static constexpr int largestBlock = 512;

    std::function<void (float* const* channels, int numSamples)> process;
    std::function<void()> reset;
};

/** An effect stage in the table of dspStages(). */
struct StageRow
{
    const char* name;
    PlayableStage (*make)();  // returns a new instance with typical settings
    bool alternative = false; // another mode of a stage that already has a row
};

/** Returns one row for each effect stage. The tests that apply to every stage and the benchmarks use this table. */
[[nodiscard]] std::span<const StageRow> dspStages();

} // namespace wrenamp::test
