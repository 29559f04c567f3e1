#include "support/DspStages.h"
#include "support/Playing.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <string>

namespace wrenamp
{

namespace
{
/** Plays stereo sound in blocks of 64. "core_%" is what playing live takes of one processor core. */
void play (benchmark::State& state, std::span<const test::StageRow> rows)
{
    constexpr auto blockLength = 64;
    constexpr auto loopLength = blockLength * 1500;
    const std::array sound { test::plucked (loopLength, 110.0), test::plucked (loopLength, 146.8) };
    std::array<std::array<float, blockLength>, 2> block {};
    float* channels[] = { block[0].data(), block[1].data() };

    std::vector<test::PlayableStage> stages;
    for (const auto& row : rows)
        stages.push_back (row.make());

    auto position = 0;
    for (auto _ : state)
    {
        for (size_t channel = 0; channel < 2; ++channel)
            std::copy_n (sound[channel].begin() + position, blockLength, channels[channel]);
        for (const auto& stage : stages)
            stage.process (channels, blockLength);
        position = (position + blockLength) % loopLength;
    }

    constexpr auto percentOfBlock = blockLength / test::PlayableStage::sampleRate / 100.0;
    state.counters["core_%"] = benchmark::Counter (
        percentOfBlock, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

const auto registered = []
{
    for (const auto& row : test::dspStages())
        benchmark::RegisterBenchmark ((std::string ("dsp/") + row.name).c_str(), play, std::span (&row, 1));
    benchmark::RegisterBenchmark ("dsp/AllStages", play, test::dspStages());
    return true;
}();
} // namespace

} // namespace wrenamp
