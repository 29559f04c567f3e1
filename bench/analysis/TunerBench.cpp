#include "analysis/Instrument.h"

#include <benchmark/benchmark.h>

namespace
{
using namespace wrenamp::analysis::test;

/** One tick on a string that rings, with a thirtieth of a second of new input. */
void tick (benchmark::State& state, int display)
{
    const auto rate = static_cast<double> (state.range (0));
    TunerBench bench (rate);
    bench.settings.display = display;
    auto sound = silence (1.0, rate);
    pluck (sound, rate, { .hz = 90.0, .dampingPerSecond = 0.0 }); // every thirtieth of a second is the same
    bench.hear (sound);

    for ([[maybe_unused]] auto _ : state)
    {
        state.PauseTiming();
        const auto newest = static_cast<int> (rate / 30.0);
        bench.ring.write (sound.data() + sound.size() - newest, newest);
        bench.startMs += 33;
        state.ResumeTiming();
        bench.tuner.tick (bench.settings, true, rate, bench.startMs, bench.ring);
    }
}
BENCHMARK_CAPTURE (tick, needle, wrenamp::analysis::Tuner::needle)->Name ("Tuner/needle")->Arg (48000)->Arg (192000);
BENCHMARK_CAPTURE (tick, strobe, wrenamp::analysis::Tuner::strobe)->Name ("Tuner/strobe")->Arg (48000)->Arg (192000);

} // namespace
