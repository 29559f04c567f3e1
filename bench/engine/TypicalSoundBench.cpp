#include "capture/AmplifierCapture.h"
#include "engine/ParameterIds.h"
#include "engine/PreparedAmp.h"
#include "support/TestSignals.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <numeric>
#include <thread>

namespace
{

using namespace wrenamp;
using Clock = std::chrono::steady_clock;

constexpr std::pair<std::size_t, const char*> slots[] {
    { indexOf (Stage::gate), "gate" },   { indexOf (Stage::comp), "comp" }, { indexOf (Stage::drive), "drive" },
    { indexOf (Stage::amp), "amp" },     { LoadMeter::ampEq, "eq" },        { indexOf (Stage::delay), "delay" },
    { indexOf (Stage::reverb), "verb" }, { indexOf (Stage::cabIr), "cab" }, { indexOf (Stage::limit), "limit" },
    { indexOf (Stage::out), "out" },     { LoadMeter::total, "core_%" },
};

/** Calculates the load of the latest block. The load meter only provides the smoothed mean, so its smoothing is
 * reversed. */
class LatestLoad
{
public:
    float next (float mean) noexcept
    {
        const auto previous = std::exchange (previousMean, mean);
        return previous + (mean - previous) / 0.08f;
    }

private:
    float previousMean = 0.0f;
};

/** Measures the load of a processor core in percent while a typical sound plays, in total and for each stage: gate,
    compressor, drive, one capture, equaliser, delay, reverb, cabinet and limiter. The tuner is on as well. */
void typicalSound (benchmark::State& state, const std::vector<const char*>& switchedOff, bool inRealTime)
{
    constexpr auto blockSize = bench::PreparedAmp::blockSize;
    bench::PreparedAmp amp (bench::amplifierCapture());
    amp.loadCabinet (0.1);
    amp.set (ids::stereoMode, 2.0f); // one amplifier with stereo effects
    for (const auto* id : { ids::tunerOn,
                            ids::gateOn,
                            ids::compPresent,
                            ids::compOn,
                            ids::drivePresent,
                            ids::driveOn,
                            ids::delayOn,
                            ids::reverbOn,
                            ids::cabOn,
                            ids::limiterOn,
                            ids::preampEqHpfOn })
        amp.set (id, 1.0f);
    amp.set (ids::preampEqLoDb, 3.0f);
    amp.set (ids::preampEqHiDb, -3.0f);
    amp.set (ids::delayMix, 25.0f);
    for (const auto* id : switchedOff)
        amp.set (id, 0.0f);
    amp.settle();

    constexpr auto numBlocks = 2048; // the cabinet's convolver spreads its work over a power of two
    const auto sound = test::plucked (blockSize * numBlocks);
    std::vector<float> left (blockSize), right (blockSize);
    float* const channels[] = { left.data(), right.data() };

    // Each block is played many times, and the shortest time counts. Other programs cause the longer times.
    std::array<std::vector<float>, LoadMeter::slotCount> shortest;
    shortest.fill (std::vector<float> (numBlocks, 100.0f));
    std::array<LatestLoad, LoadMeter::slotCount> latest;
    std::size_t block = 0;
    auto due = Clock::now();
    for ([[maybe_unused]] auto _ : state)
    {
        for (auto* channel : channels)
            std::copy_n (sound.begin() + static_cast<std::ptrdiff_t> (block * blockSize), blockSize, channel);
        if (inRealTime)
            std::this_thread::sleep_until (due += std::chrono::nanoseconds (1'000'000'000ll * blockSize / 48000));
        amp.process (channels);
        for (std::size_t slot = 0; slot < shortest.size(); ++slot)
            shortest[slot][block] =
                std::min (shortest[slot][block], latest[slot].next (amp.amp->meters.load.getMean (slot)));
        block = (block + 1) % numBlocks;
    }

    for (const auto& [slot, name] : slots)
        state.counters[name] = std::accumulate (shortest[slot].begin(), shortest[slot].end(), 0.0) / numBlocks;
    auto& total = shortest[LoadMeter::total];
    std::sort (total.begin(), total.end());
    state.counters["worst/median"] = total.back() / total[numBlocks / 2];
}

const auto registered = []
{
    const auto add = [] (const char* name, std::vector<const char*> switchedOff, bool inRealTime)
    {
        benchmark::RegisterBenchmark (name,
                                      [=] (benchmark::State& state) { typicalSound (state, switchedOff, inRealTime); })
            ->Iterations (12 * 2048); // the same for all: more repetitions would find shorter times
    };
    add ("Engine/typicalSound", {}, false);
    // With pauses between the blocks, as with a sound device. Other programs then use the processor and its caches.
    add ("Engine/typicalSoundInRealTime", {}, true);
    add ("Engine/typicalSoundStagesOff",
         { ids::compOn, ids::driveOn, ids::preampOn, ids::delayOn, ids::reverbOn, ids::limiterOn },
         false);
    return true;
}();

} // namespace
