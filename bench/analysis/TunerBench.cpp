#include "analysis/Instrument.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace
{
using namespace wrenamp::analysis::test;

/** Measures one tick of the tuner, with 1/30 s of new input from a sustained string. */
void tick (benchmark::State& state, int display)
{
    const auto rate = static_cast<double> (state.range (0));
    TunerBench bench (rate);
    bench.settings.display = display;
    auto sound = silence (1.0, rate);
    pluck (sound, rate, { .hz = 90.0, .dampingPerSecond = 0.0 }); // three whole periods in 1/30 s
    bench.feed (sound);

    for ([[maybe_unused]] auto _ : state)
    {
        state.PauseTiming();
        // The same samples continue the sound without a jump, because they contain whole periods.
        const auto numNew = static_cast<int> (rate / 30.0);
        bench.ring.write (sound.data() + sound.size() - numNew, numNew);
        bench.startMs += 33;
        state.ResumeTiming();
        bench.tuner.tick (bench.settings, true, rate, bench.startMs, bench.ring);
    }
}
BENCHMARK_CAPTURE (tick, needle, wrenamp::analysis::Tuner::Needle)->Name ("Tuner/needle")->Arg (48000)->Arg (192000);
BENCHMARK_CAPTURE (tick, strobe, wrenamp::analysis::Tuner::Strobe)->Name ("Tuner/strobe")->Arg (48000)->Arg (192000);

/** Measures the tuner during three seconds of a strummed chord of six strings. "longestTickMs" is the longest time for
    which the tuner blocks the message thread. */
void strum (benchmark::State& state)
{
    auto sound = silence (3.0, 48000.0);
    for (const auto note : { 40, 45, 50, 55, 59, 64 })
        pluck (sound, 48000.0, { .hz = noteHz (note), .startSeconds = 0.01 * (note - 40) / 5, .inharmonicity = 1e-4 });

    auto longest = 0.0;
    for ([[maybe_unused]] auto _ : state)
    {
        TunerBench bench;
        bench.settings.display = wrenamp::analysis::Tuner::Poly;
        auto previousTick = std::chrono::steady_clock::now();
        bench.feed (sound,
                    [&]
                    {
                        const auto now = std::chrono::steady_clock::now();
                        longest =
                            std::max (longest, std::chrono::duration<double, std::milli> (now - previousTick).count());
                        previousTick = now;
                    });
    }
    state.counters["longestTickMs"] = longest;
}
BENCHMARK (strum)->Name ("Tuner/strum")->Unit (benchmark::kMillisecond);

} // namespace
