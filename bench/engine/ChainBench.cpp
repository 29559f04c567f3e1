#include "ThreadTime.h"
#include "capture/AmplifierCapture.h"
#include "capture/NamStage.h"
#include "engine/PreparedAmp.h"
#include "support/DspStages.h"
#include "support/TestSignals.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>

namespace
{

using namespace wrenamp;

/** Compares the time of the complete signal chain, with one capture and a cabinet of 0.1 s, with the total time of its
    stages when they run alone. Each block is played first by the chain and then by the stages, so that other programs
    disturb both measurements equally. */
void costOfTheChain (benchmark::State& state)
{
    constexpr auto blockSize = bench::PreparedAmp::blockSize;
    const auto capture = bench::amplifierCapture();
    bench::PreparedAmp amp (capture);
    amp.loadCabinet (0.1);
    amp.set (ids::stereoMode, 2.0f); // one amplifier with stereo effects
    amp.settle();

    mossgate::nam::NamStage captureStage;
    captureStage.prepare (48000.0, blockSize, 1);
    if (! captureStage.loadModelFromMemory (capture.data(), capture.size(), 0.0f))
        return state.SkipWithError ("the capture cannot be loaded");

    std::vector<test::PlayableStage> stages;
    for (const auto& row : test::dspStages())
        for (const std::string name :
             { "CutFilter", "NoiseGate", "Equaliser", "Delay", "ReverbRoom", "Cabinet", "Limiter" })
            if (row.name == name)
                stages.push_back (row.make());

    constexpr auto numBlocks = 2048; // the cabinet's convolver spreads its work over a power of two
    const auto sound = test::plucked (blockSize * numBlocks);
    std::vector<float> left (blockSize), right (blockSize);
    float* const channels[] = { left.data(), right.data() };
    std::size_t position = 0;
    const auto fillBlock = [&]
    {
        for (auto* channel : channels)
            std::copy_n (sound.data() + position, blockSize, channel);
    };

    // Each block is played many times, and the shortest time counts. Other programs cause the longer times.
    std::vector<double> chainSeconds (numBlocks, 1.0), stagesSeconds (numBlocks, 1.0);
    for ([[maybe_unused]] auto _ : state)
    {
        const auto keepShortest = [block = position / blockSize] (std::vector<double>& shortest, double seconds)
        { shortest[block] = std::min (shortest[block], seconds); };

        fillBlock();
        keepShortest (chainSeconds, bench::secondsOf ([&] { amp.process (channels); }));
        fillBlock();
        keepShortest (stagesSeconds,
                      bench::secondsOf (
                          [&]
                          {
                              captureStage.process (channels, 1, blockSize, true);
                              for (const auto& stage : stages)
                                  stage.process (channels, blockSize);
                          }));
        position = (position + blockSize) % sound.size();
    }

    const auto total = [] (const std::vector<double>& times)
    { return std::accumulate (times.begin(), times.end(), 0.0); };
    state.counters["chain/stages"] = total (chainSeconds) / total (stagesSeconds);
    state.counters["core_%"] = 100.0 * total (chainSeconds) * 48000.0 / static_cast<double> (sound.size());
    std::sort (chainSeconds.begin(), chainSeconds.end());
    state.counters["worst/median"] = chainSeconds.back() / chainSeconds[numBlocks / 2];
}
BENCHMARK (costOfTheChain)->Name ("Engine/costOfTheChain")->Iterations (2048 * 16);

} // namespace
