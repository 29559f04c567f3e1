#include "capture/NamStage.h"
#include "nam/ModelBuilder.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <nlohmann/json.hpp>
#include <random>

namespace
{
using mossgate::nam::NamStage;

/** The size that most captures of amplifiers have. */
std::string amplifierCapture()
{
    const auto layers = [] (int inputs, int channels, int outputs, bool bias)
    {
        return nlohmann::json { { "input_size", inputs }, { "condition_size", 1 },
                                { "channels", channels }, { "head_size", outputs },
                                { "kernel_size", 3 },     { "dilations", { 1, 2, 4, 8, 16, 32, 64, 128, 256, 512 } },
                                { "activation", "Tanh" }, { "gated", false },
                                { "head_bias", bias } };
    };

    std::minstd_rand random;
    std::uniform_real_distribution<float> weight (-0.2f, 0.2f);
    std::vector<float> weights (13802);
    for (auto& w : weights)
        w = weight (random);

    return nlohmann::json {
        { "version", "0.5.4" },
        { "architecture", "WaveNet" },
        { "config",
          { { "layers", { layers (1, 16, 8, false), layers (16, 8, 1, true) } },
            { "head", nullptr },
            { "head_scale", 0.02 } } },
        { "weights", weights },
        { "sample_rate", 48000 }
    }.dump();
}

/** What the stage adds to its model, resampling included: the time for one second of sound against that of the bare
    model. */
void costOfTheStage (benchmark::State& state)
{
    const auto rate = static_cast<double> (state.range (0));
    constexpr int blockSize = 64;
    const auto capture = amplifierCapture();

    mossgate::nam::detail::ModelPair models;
    mossgate::nam::detail::CaptureTraits traits;
    mossgate::nam::detail::buildModels (capture.data(), capture.size(), 1, models, traits);
    models[0]->Reset (48000.0, blockSize);

    NamStage stage;
    stage.prepare (rate, blockSize, 1);
    if (! stage.loadModelFromMemory (capture.data(), capture.size(), 0.0f))
        return state.SkipWithError ("cannot load");

    std::vector<float> input (blockSize, 0.1f), output (blockSize);
    float *in = input.data(), *out = output.data();
    using Clock = std::chrono::steady_clock;
    Clock::duration bare {}, hosted {};
    for ([[maybe_unused]] auto _ : state)
    {
        const auto start = Clock::now();
        models[0]->process (&in, &out, blockSize);
        const auto middle = Clock::now();
        std::fill (output.begin(), output.end(), 0.1f);
        stage.process (&out, 1, blockSize, true);
        hosted += Clock::now() - middle;
        bare += middle - start;
    }
    state.counters["stage/model"] = std::chrono::duration<double> (hosted).count() * rate
                                    / (std::chrono::duration<double> (bare).count() * 48000.0);
}
BENCHMARK (costOfTheStage)
    ->Name ("NamStage/costOfTheStage")
    ->ArgName ("rate")
    ->Arg (48000)
    ->Arg (44100)
    ->Arg (96000)
    ->Arg (192000);

} // namespace
