#include "dsp/PartitionedConvolver.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <random>

namespace
{
using wrenamp::dsp::PartitionedConvolver;

/** A callback of the audio thread is late or not: the mean says little. The cost repeats with the convolver's blocks,
   so the shortest time of each place in the pattern is its true cost and the longest of these is the worst callback. */
void worstCallback (benchmark::State& state)
{
    const auto length = static_cast<int> (state.range (0)), blockSize = static_cast<int> (state.range (1));
    constexpr auto maximumLength = 240000; // as the cabinet is prepared, however short its response is
    constexpr auto pattern = 2048;

    PartitionedConvolver convolver;
    std::minstd_rand random;
    std::uniform_real_distribution<float> sample (-0.01f, 0.01f);
    std::vector<float> response (static_cast<size_t> (length)), block (static_cast<size_t> (blockSize));
    for (auto& tap : response)
        tap = sample (random);
    if (! convolver.prepare (maximumLength, 1, 1) || ! convolver.load (response.data(), length))
        return state.SkipWithError ("cannot prepare");

    // Blocks that no input has reached yet cost nothing.
    for (int done = 0; done < length + 2 * pattern; done += blockSize)
    {
        float* const io[] = { block.data() };
        convolver.process (io, blockSize);
    }

    std::vector<double> nanoseconds (static_cast<size_t> (pattern / blockSize), 1e12);
    size_t place = 0;
    for ([[maybe_unused]] auto _ : state)
    {
        for (auto& s : block)
            s = sample (random);
        float* const io[] = { block.data() };
        const auto start = std::chrono::steady_clock::now();
        convolver.process (io, blockSize);
        const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
        state.SetIterationTime (taken.count() * 1e-9);
        nanoseconds[place] = std::min (nanoseconds[place], taken.count());
        place = (place + 1) % nanoseconds.size();
    }

    std::sort (nanoseconds.begin(), nanoseconds.end());
    const auto median = nanoseconds[nanoseconds.size() / 2];
    state.counters["median_us"] = median / 1000.0;
    state.counters["worst_us"] = nanoseconds.back() / 1000.0;
    state.counters["worst/median"] = nanoseconds.back() / median;
}
BENCHMARK (worstCallback)
    ->Name ("PartitionedConvolver/worstCallback")
    ->ArgNames ({ "taps", "block" })
    ->ArgsProduct ({ { 4800, 24000, 240000 }, { 32, 64, 512 } })
    ->UseManualTime()
    ->MinTime (0.2);
} // namespace
