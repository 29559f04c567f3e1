#include "engine/PreparedAmp.h"

#include <benchmark/benchmark.h>

namespace
{

using namespace wrenamp;

/** Loads impulse responses of about five seconds into the first snapshots, a different one into each. */
void loadCabinets (bench::PreparedAmp& amp, int snapshots, double sampleRate)
{
    for (int slot = 0; slot < snapshots; ++slot)
    {
        amp.amp->workspace.selectSnapshot (slot);
        amp.loadCabinet (4.9 + 0.01 * slot, sampleRate);
    }
}

/** Measures how long it takes to save the state while a knob moves. The state contains 8 MB of impulse responses. */
void saveWhileAKnobMoves (benchmark::State& state)
{
    bench::PreparedAmp amp;
    loadCabinets (amp, Workspace::slotCount, 96000.0);

    juce::MemoryBlock block;
    auto gain = 0.0f;
    for ([[maybe_unused]] auto _ : state)
    {
        state.PauseTiming();
        gain = gain > 9.0f ? 0.0f : gain + 0.1f;
        amp.set (ids::preampGain, gain);
        state.ResumeTiming();
        amp.amp->getStateInformation (block);
    }
    state.counters["MB"] = static_cast<double> (block.getSize()) * 1.0e-6;
}
BENCHMARK (saveWhileAKnobMoves)->Name ("Engine/saveWhileAKnobMoves")->Unit (benchmark::kMillisecond)->Iterations (200);

/** Measures how long the message thread is blocked while a state with 8 MB of impulse responses is loaded. */
void loadState (benchmark::State& state)
{
    bench::PreparedAmp amp;
    loadCabinets (amp, Workspace::slotCount, 96000.0);
    juce::MemoryBlock block;
    amp.amp->getStateInformation (block);

    for ([[maybe_unused]] auto _ : state)
    {
        amp.amp->setStateInformation (block.getData(), static_cast<int> (block.getSize()));
        amp.amp->tick();
        state.PauseTiming();
        amp.settle();
        state.ResumeTiming();
    }
    state.counters["MB"] = static_cast<double> (block.getSize()) * 1.0e-6;
}
BENCHMARK (loadState)->Name ("Engine/loadState")->Unit (benchmark::kMillisecond)->Iterations (10);

/** Measures how long the message thread is blocked when the player selects a snapshot with another cabinet of five
 * seconds. */
void selectLongCabinet (benchmark::State& state)
{
    bench::PreparedAmp amp;
    loadCabinets (amp, 2, 48000.0);

    auto slot = 0;
    for ([[maybe_unused]] auto _ : state)
    {
        amp.amp->workspace.selectSnapshot (slot = 1 - slot);
        amp.amp->tick();
        state.PauseTiming();
        amp.settle();
        state.ResumeTiming();
    }
}
BENCHMARK (selectLongCabinet)->Name ("Engine/selectLongCabinet")->Unit (benchmark::kMillisecond)->Iterations (20);

} // namespace
