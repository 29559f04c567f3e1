#include "engine/PreparedAmp.h"

#include <benchmark/benchmark.h>

namespace
{

using namespace wrenamp;

/** Loads a different impulse response of five seconds into each of the first snapshots. */
void loadCabinets (bench::PreparedAmp& amp, int snapshots, double sampleRate)
{
    for (int slot = 0; slot < snapshots; ++slot)
    {
        amp.amp->workspace.selectSnapshot (slot);
        amp.loadCabinet (4.9 + 0.01 * slot, sampleRate);
    }
}

/** How long it takes to get the state while a knob moves, with 8 MB of impulse responses in it. */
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

/** How long the message thread is blocked while such a state is loaded. */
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

/** How long the message thread is blocked when another cabinet of five seconds is chosen. */
void chooseALongCabinet (benchmark::State& state)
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
BENCHMARK (chooseALongCabinet)->Name ("Engine/chooseALongCabinet")->Unit (benchmark::kMillisecond)->Iterations (20);

} // namespace
