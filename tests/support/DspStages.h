#pragma once

#include <functional>
#include <span>

namespace wrenamp::test
{

/** A stage of the chain that is ready to play: 48 kHz, two channels, blocks of up to `largestBlock` samples. */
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
    PlayableStage (*make)();  // with controls as a player has them
    bool alternative = false; // another sound of a stage that has a row already
};

/** Every effect stage. What is expected of all of them is tested, and measured, over these rows. */
[[nodiscard]] std::span<const StageRow> dspStages();

} // namespace wrenamp::test
