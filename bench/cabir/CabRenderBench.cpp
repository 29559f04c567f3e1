#include "cabir/CabRender.h"
#include "cabir/Presets.h"

#include <benchmark/benchmark.h>

namespace wrenamp
{

namespace
{

/** Measures how long a cabinet design with two microphones takes to render, as after each change of a knob. */
void renderDesign (benchmark::State& benchmark, int kind, const char* name)
{
    const auto& designs = cabir::presets::factoryEntries (*cabir::presets::userLibrary (kind, {}));
    const auto design = std::ranges::find (designs, juce::String::fromUTF8 (name), &device::Cabinets::Cabinet::name);
    if (design == designs.end())
        return benchmark.SkipWithError ("the design is missing");

    for ([[maybe_unused]] const auto run : benchmark)
    {
        cabir::synth::PairRenderer renderer; // new each time, because it caches results
        benchmark::DoNotOptimize (renderCabIr (renderer, design->state, false));
    }
}

} // namespace

BENCHMARK_CAPTURE (renderDesign, 1x12, cabir::presets::guitarKind, "1x12 OPEN: SM57+RIBBON")
    ->Unit (benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();
BENCHMARK_CAPTURE (renderDesign, 4x12, cabir::presets::guitarKind, "4x12 CLOSED: SM57+RIBBON")
    ->Unit (benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();
BENCHMARK_CAPTURE (renderDesign, 8x10, cabir::presets::bassKind, "8x10 CLOSED HORN -6 · MD421+U47")
    ->Unit (benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

} // namespace wrenamp
