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

struct StageRow
{
    const char* name;
    PlayableStage (*make)();  // returns a new instance with typical settings
    bool alternative = false; // another mode of a stage that already has a row
};

/** Returns all effect stages. The tests that hold for every stage run over these rows, and so do the benchmarks. */
[[nodiscard]] std::span<const StageRow> dspStages();

} // namespace wrenamp::test
