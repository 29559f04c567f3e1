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

/** Calculates the load of the latest block from the smoothed mean, which is all that the load meter provides. */
class NewestLoad
{
public:
    float next (float mean) noexcept
    {
        const auto before = std::exchange (last, mean);
        return before + (mean - before) / 0.08f;
    }

private:
    float last = 0.0f;
};

/** Measures the share of a processor core that a typical sound takes, in total and for each stage: gate, compressor,
    drive, one capture, equaliser, delay, reverb, cabinet and limiter. The tuner is on as well. */
void typicalSound (benchmark::State& state, const std::vector<const char*>& switchedOff, bool paced)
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

    // Each block is played many times, and the shortest time counts. Other programs cause the longer ones.
    std::array<std::vector<float>, LoadMeter::slotCount> best;
    best.fill (std::vector<float> (numBlocks, 100.0f));
    std::array<NewestLoad, LoadMeter::slotCount> newest;
    std::size_t block = 0;
    auto due = Clock::now();
    for ([[maybe_unused]] auto _ : state)
    {
        for (auto* channel : channels)
            std::copy_n (sound.begin() + static_cast<std::ptrdiff_t> (block * blockSize), blockSize, channel);
        if (paced)
            std::this_thread::sleep_until (due += std::chrono::nanoseconds (1'000'000'000ll * blockSize / 48000));
        amp.process (channels);
        for (std::size_t slot = 0; slot < best.size(); ++slot)
            best[slot][block] = std::min (best[slot][block], newest[slot].next (amp.amp->meters.load.getMean (slot)));
        block = (block + 1) % numBlocks;
    }

    for (const auto& [slot, name] : slots)
        state.counters[name] = std::accumulate (best[slot].begin(), best[slot].end(), 0.0) / numBlocks;
    auto& whole = best[LoadMeter::total];
    std::sort (whole.begin(), whole.end());
    state.counters["worst/median"] = whole.back() / whole[numBlocks / 2];
}

const auto registered = []
{
    const auto add = [] (const char* name, std::vector<const char*> switchedOff, bool paced)
    {
        benchmark::RegisterBenchmark (name, [=] (benchmark::State& state) { typicalSound (state, switchedOff, paced); })
            ->Iterations (12 * 2048); // the same for all, because more repetitions find shorter times
    };
    add ("Engine/typicalSound", {}, false);
    // In real time, as with a sound device: between two blocks, other programs use the processor and its caches.
    add ("Engine/typicalSoundByTheClock", {}, true);
    add ("Engine/typicalSoundStagesOff",
         { ids::compOn, ids::driveOn, ids::preampOn, ids::delayOn, ids::reverbOn, ids::limiterOn },
         false);
    return true;
}();

} // namespace
