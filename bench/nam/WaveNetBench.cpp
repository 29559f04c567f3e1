#include "nam/FastStack.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>

namespace
{

using namespace nam;
using namespace nam::wavenet;

/** The shape of most captures: two stacks of ten layers, 16 and 8 channels wide. */
std::vector<LayerArrayParams> referenceShape()
{
    const auto stack = [] (int inputs, int channels, int headSize, bool headBias)
    {
        LayerArrayParams params {};
        params.input_size = inputs;
        params.condition_size = 1;
        params.head_size = headSize;
        params.head_kernel_size = 1;
        params.channels = params.bottleneck = channels;
        params.head_bias = headBias;
        params.groups_input = params.groups_input_mixin = 1;
        for (int dilation = 1; dilation <= 512; dilation *= 2)
            params.dilations.push_back (dilation);
        params.kernel_sizes.assign (params.NumLayers(), 3);
        params.activation_configs.resize (params.NumLayers());
        params.secondary_activation_configs.resize (params.NumLayers());
        params.gating_modes.assign (params.NumLayers(), GatingMode::none);
        return params;
    };
    return { stack (1, 16, 8, false), stack (16, 8, 1, true) };
}

/** Returns the number of weights that are multiplied for each sample. Biases are only added. */
double multiplyAddsPerSample (const std::vector<LayerArrayParams>& shape)
{
    double count = 0.0;
    for (const auto& array : shape)
    {
        const double channels = array.channels;
        const auto layer = channels * (channels * array.kernel_sizes[0] + array.condition_size + channels);
        count +=
            channels * array.input_size + static_cast<double> (array.NumLayers()) * layer + channels * array.head_size;
    }
    const double unused = shape.back().channels; // the last layer's output to a next layer is never computed
    return count - unused * unused;
}

// Defines a function that returns the highest number of multiply-adds per second of a core. Ten independent sums keep
// all multipliers busy.
#define DEFINE_PEAK(name, processor, lanes)                                                                            \
    __attribute__ ((target (processor))) double name()                                                                 \
    {                                                                                                                  \
        using Vector = float __attribute__ ((vector_size (lanes * sizeof (float))));                                   \
        Vector a {}, b {}, c {}, d {}, e {}, f {}, g {}, h {}, i {}, j {}, factor {}, more {};                         \
        asm volatile("" : "+v"(factor), "+v"(more));                                                                   \
        const auto start = std::chrono::steady_clock::now();                                                           \
        constexpr int rounds = 20000;                                                                                  \
        for (int round = 0; round < rounds; ++round)                                                                   \
        {                                                                                                              \
            a = a * factor + more, b = b * factor + more, c = c * factor + more, d = d * factor + more;                \
            e = e * factor + more, f = f * factor + more, g = g * factor + more, h = h * factor + more;                \
            i = i * factor + more, j = j * factor + more;                                                              \
            asm volatile(""                                                                                            \
                         : "+v"(a), "+v"(b), "+v"(c), "+v"(d), "+v"(e), "+v"(f), "+v"(g), "+v"(h), "+v"(i), "+v"(j));  \
        }                                                                                                              \
        const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;                        \
        return 10.0 * lanes * rounds / seconds.count();                                                                \
    }

#if defined(__x86_64__)
DEFINE_PEAK (peakAvx2, "avx2,fma", 8)
DEFINE_PEAK (peakAvx512, "avx512f", 16)
#endif

/** Returns the highest possible number of fused multiply-adds per second in the registers of this version. Returns 0
    for other versions. */
double peakOf (const kernels::KernelSet& version)
{
#if defined(__x86_64__)
    if (std::strcmp (version.name, "AVX2") == 0)
        return peakAvx2();
    if (std::strcmp (version.name, "AVX-512") == 0)
        return peakAvx512();
#endif
    return 0.0;
}

/** Measures a model of usual size. "load" is the fraction of a processor core that the model needs at 48 kHz.
    "efficiency" is the number of its multiply-adds per second, divided by the highest number that the core can reach.
    */
void runWaveNet (benchmark::State& state, const kernels::KernelSet& version)
{
    const auto shape = referenceShape();
    std::vector<detail::LayerArray> arrays;
    std::vector<float> weights (20000);
    for (std::size_t i = 0; i < weights.size(); ++i)
        weights[i] = 0.3f * std::sin (static_cast<float> (i * i % 1009));
    WeightCursor cursor (weights);
    for (const auto& params : shape)
        arrays.emplace_back (params).set_weights_ (cursor);
    detail::FastStack stack (shape, arrays, version);

    const auto block = static_cast<int> (state.range (0));
    std::vector<float> input (static_cast<std::size_t> (block));
    std::vector<float> output (input.size());
    for (std::size_t i = 0; i < input.size(); ++i)
        input[i] = 0.5f * std::sin (0.05f * static_cast<float> (i));
    auto* in = input.data();
    auto* out = output.data();

    double bestPeak = 0.0;
    double bestRate = 0.0; // samples per second
    for (auto _ : state)
    {
        constexpr int samples = 2048; // short enough that some runs are not interrupted
        const auto start = std::chrono::steady_clock::now();
        for (int done = 0; done < samples; done += block)
            stack.process (&in, &in, &out, 1.0f, block);
        const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;

        state.SetIterationTime (seconds.count());
        bestRate = std::max (bestRate, samples / seconds.count());
        bestPeak = std::max (bestPeak, peakOf (version));
    }

    if (bestPeak > 0.0)
        state.counters["efficiency"] = bestRate * multiplyAddsPerSample (shape) / bestPeak;
    state.counters["load"] = 48000.0 / bestRate;
}

const auto registered = []
{
    for (auto* version = kernels::available(); *version != nullptr; ++version)
        benchmark::RegisterBenchmark ((std::string ("WaveNet/") + (*version)->name).c_str(), runWaveNet, **version)
            ->Arg (16)
            ->Arg (64)
            ->Arg (512)
            ->UseManualTime();
    return true;
}();

} // namespace
