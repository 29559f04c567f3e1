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

/** Compares the complete amplifier, with one capture and a cabinet of 0.1 s, to the sum of its stages. Both play each
    block in turn, so that other load on the machine affects both. */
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
        return state.SkipWithError ("cannot load");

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
    const auto takeSound = [&]
    {
        for (auto* channel : channels)
            std::copy_n (sound.data() + position, blockSize, channel);
    };

    // Each block is played many times, and the shortest time counts. Other programs cause the longer ones.
    std::vector<double> blocks (numBlocks, 1.0), stagesOfBlocks (numBlocks, 1.0);
    for ([[maybe_unused]] auto _ : state)
    {
        const auto takeBest = [block = position / blockSize] (std::vector<double>& best, double seconds)
        { best[block] = std::min (best[block], seconds); };

        takeSound();
        takeBest (blocks, bench::secondsOf ([&] { amp.process (channels); }));
        takeSound();
        takeBest (stagesOfBlocks,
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
    state.counters["chain/stages"] = total (blocks) / total (stagesOfBlocks);
    state.counters["core_%"] = 100.0 * total (blocks) * 48000.0 / static_cast<double> (sound.size());
    std::sort (blocks.begin(), blocks.end());
    state.counters["worst/median"] = blocks.back() / blocks[numBlocks / 2];
}
BENCHMARK (costOfTheChain)->Name ("Engine/costOfTheChain")->Iterations (2048 * 16);

} // namespace
