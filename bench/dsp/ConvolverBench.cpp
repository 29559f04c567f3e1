#include "dsp/CabResponse.h"
#include "dsp/PartitionedConvolver.h"
#include "dsp/Resample.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <random>

#ifdef WREN_HAS_ZITA_CONVOLVER
#include <map>
#include <sched.h>
#include <zita-convolver.h>
#endif

namespace
{
using wrenamp::dsp::PartitionedConvolver;

std::vector<float> noise (int length, float amplitude)
{
    std::minstd_rand random;
    std::uniform_real_distribution<float> sample (-amplitude, amplitude);
    std::vector<float> samples (static_cast<size_t> (length));
    for (auto& s : samples)
        s = sample (random);
    return samples;
}

/** Measures a convolver that processes blocks of a fixed length. For live sound, the slowest callback matters and not
    the mean. A partitioned convolver does the same work again after `period` samples. Each block of this period is
    measured many times, and its shortest time counts, because other programs cause the longer ones. "worst_us" is the
    result of the slowest block. The column "CPU" includes the threads of the convolver. */
template <typename Process>
void measure (benchmark::State& state, int length, int blockSize, Process process)
{
    constexpr auto period = 8192;
    const auto input = noise (blockSize, 0.01f);
    auto block = input;

    // Fill the convolver first, because it skips the parts of the impulse response that no input has reached yet.
    for (int done = 0; done < length + 2 * period; done += blockSize)
        process (block.data());

    std::vector<double> nanoseconds (static_cast<size_t> (period / blockSize), 1e12);
    size_t index = 0;
    for ([[maybe_unused]] auto _ : state)
    {
        block = input;
        const auto start = std::chrono::steady_clock::now();
        process (block.data());
        const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
        nanoseconds[index] = std::min (nanoseconds[index], taken.count());
        index = (index + 1) % nanoseconds.size();
    }

    std::sort (nanoseconds.begin(), nanoseconds.end());
    const auto median = nanoseconds[nanoseconds.size() / 2];
    state.counters["median_us"] = median / 1000.0;
    state.counters["worst_us"] = nanoseconds.back() / 1000.0;
    state.counters["worst/median"] = nanoseconds.back() / median;
}

void convolve (benchmark::State& state)
{
    const auto length = static_cast<int> (state.range (0)), blockSize = static_cast<int> (state.range (1));
    const auto response = noise (length, 0.01f);
    constexpr auto maximumLength = 240000; // the cabinet is always prepared for this length
    PartitionedConvolver convolver;
    if (! convolver.prepare (maximumLength, 1, 1) || ! convolver.load (response.data(), length))
        return state.SkipWithError ("cannot prepare");

    measure (state, length, blockSize, [&] (float* block) { convolver.process (&block, blockSize); });
}

void arguments (benchmark::internal::Benchmark* convolver)
{
    convolver->ArgNames ({ "taps", "block" })
        ->ArgsProduct ({ { 4800, 24000, 240000 }, { 32, 64, 512 } })
        ->MeasureProcessCPUTime()
        ->MinTime (0.2);
}
BENCHMARK (convolve)->Name ("Convolver/ours")->Apply (arguments);

#ifdef WREN_HAS_ZITA_CONVOLVER
/** Returns a convolver of the zita-convolver library for comparison. It processes long blocks on separate threads. The
    instances are never deleted, because the library sometimes waits forever for its threads to stop. */
Convproc* zitaConvolver (int length, unsigned int blockSize)
{
    static std::map<std::pair<int, unsigned int>, Convproc*> convolvers;
    auto*& convolver = convolvers[{ length, blockSize }];
    if (convolver != nullptr)
        return convolver;

    auto response = noise (length, 0.01f);
    convolver = new Convproc;
    const auto shortestBlock = std::max (blockSize, 64u);
    const auto failed = convolver->configure (
                            1, 1, static_cast<unsigned int> (length), blockSize, shortestBlock, Convproc::MAXPART, 0.0f)
                            != 0
                        || convolver->impdata_create (0, 0, 1, response.data(), 0, length) != 0
                        || convolver->start_process (0, SCHED_OTHER) != 0;
    return failed ? nullptr : convolver;
}

void convolveWithZita (benchmark::State& state)
{
    const auto length = static_cast<int> (state.range (0)), blockSize = static_cast<int> (state.range (1));
    auto* const convolver = zitaConvolver (length, static_cast<unsigned int> (blockSize));
    if (convolver == nullptr)
        return state.SkipWithError ("cannot prepare");

    measure (state,
             length,
             blockSize,
             [&] (float* block)
             {
                 std::copy_n (block, blockSize, convolver->inpdata (0));
                 convolver->process (true);
                 std::copy_n (convolver->outdata (0), blockSize, block);
             });
}
BENCHMARK (convolveWithZita)->Name ("Convolver/zita")->Apply (arguments);
#endif

void convertRate (benchmark::State& state)
{
    const auto response = noise (5 * 44100, 0.1f);
    for ([[maybe_unused]] auto _ : state)
        benchmark::DoNotOptimize (
            wrenamp::dsp::resample (response.data(), static_cast<int> (response.size()), 44100.0, 48000.0));
}
BENCHMARK (convertRate)->Name ("resample/fiveSeconds")->Unit (benchmark::kMillisecond);

/** Measures one step of a knob that filters the impulse response. */
void shapeResponse (benchmark::State& state)
{
    wrenamp::dsp::CabConvolver cabinet;
    wrenamp::dsp::CabResponse response (cabinet);
    if (! cabinet.prepare (48000.0, 2, 512))
        return state.SkipWithError ("cannot prepare");

    response.load (noise (static_cast<int> (state.range (0)), 0.1f), 44100.0);
    wrenamp::dsp::CabSettings settings;
    settings.highPassOn = true;
    for ([[maybe_unused]] auto _ : state)
    {
        settings.highPassHz = settings.highPassHz < 500.0f ? settings.highPassHz + 1.0f : 80.0f;
        response.setSettings (settings);
    }
}
BENCHMARK (shapeResponse)
    ->Name ("CabResponse/knobStep")
    ->ArgName ("taps")
    ->Arg (4410)
    ->Arg (220500)
    ->Unit (benchmark::kMillisecond);
} // namespace
