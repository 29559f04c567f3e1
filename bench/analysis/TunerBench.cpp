#include "analysis/Instrument.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace
{
using namespace wrenamp::analysis::test;

/** One tick of the tuner, with 1/30 s of new input from a string that rings. */
void tick (benchmark::State& state, int display)
{
    const auto rate = static_cast<double> (state.range (0));
    TunerBench bench (rate);
    bench.settings.display = display;
    auto sound = silence (1.0, rate);
    pluck (sound, rate, { .hz = 90.0, .dampingPerSecond = 0.0 }); // three periods in 1/30 s, so the sound repeats
    bench.feed (sound);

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
BENCHMARK_CAPTURE (tick, needle, wrenamp::analysis::Tuner::Needle)->Name ("Tuner/needle")->Arg (48000)->Arg (192000);
BENCHMARK_CAPTURE (tick, strobe, wrenamp::analysis::Tuner::Strobe)->Name ("Tuner/strobe")->Arg (48000)->Arg (192000);

/** Three seconds of a strummed chord of six strings. The message thread is blocked for as long as the longest tick
    takes. */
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
        auto last = std::chrono::steady_clock::now();
        bench.feed (sound,
                    [&]
                    {
                        const auto now = std::chrono::steady_clock::now();
                        longest = std::max (longest, std::chrono::duration<double, std::milli> (now - last).count());
                        last = now;
                    });
    }
    state.counters["longestTickMs"] = longest;
}
BENCHMARK (strum)->Name ("Tuner/strum")->Unit (benchmark::kMillisecond);

} // namespace
