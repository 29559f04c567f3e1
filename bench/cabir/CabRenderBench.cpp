#include "cabir/CabRender.h"
#include "cabir/Presets.h"

#include <benchmark/benchmark.h>

namespace wrenamp
{

namespace
{

/** Renders a cabinet design with two microphones, as the program does after a knob was turned. */
void renderDesign (benchmark::State& benchmark, int kind, const char* name)
{
    const auto& designs = cabir::presets::factoryEntries (*cabir::presets::userLibrary (kind, {}));
    const auto design = std::ranges::find (designs, juce::String::fromUTF8 (name), &device::Cabinets::Cabinet::name);
    if (design == designs.end())
        return benchmark.SkipWithError ("no such design");

    for ([[maybe_unused]] const auto run : benchmark)
    {
        cabir::synth::PairRenderer nothingCached;
        benchmark::DoNotOptimize (renderCabIr (nothingCached, design->state, false));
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
