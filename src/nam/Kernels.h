#pragma once

#include <cstddef>

/** The inner loops of the models, with a version for each SIMD instruction set.

    Signals consist of rows here: all samples of a channel are next to each other. A SIMD register holds consecutive
    samples of one channel, so registers are full whatever the number of channels. */
namespace nam::kernels
{

/** Channels of a signal; a row starts `stride` samples after the one before. */
struct Rows
{
    const float* first;
    std::ptrdiff_t stride;
    int count;
};

/** An activation function that a kernel can apply to its output. */
enum class Curve
{
    tanh,
    leaky // multiplies negative values by the slope
};

/** A matrix product over rows of samples: output[o] = bias[o] + the sum of weight[o][i] * input[i]. The members from
    `copy_distance` on are optional. */
struct Product
{
    const float* weights; // the biases of all outputs, then for each input row the weights of all outputs
    const Rows* inputs;
    int num_inputs;
    float* output;
    std::ptrdiff_t output_stride;
    int num_outputs;
    /** A copy of the output is written this many samples away; 0: no copy. */
    std::ptrdiff_t copy_distance = 0;

    /** Rows that are added to the output; nullptr for none. */
    const float* addend = nullptr;
    std::ptrdiff_t addend_stride = 0;

    /** If not nullptr, the activation `curve` is applied to the output, and the result is also added to these rows. */
    float* activated_sums = nullptr;
    std::ptrdiff_t activated_sums_stride = 0;
    Curve curve = Curve::tanh;
    float slope = 0.0f;
};

/** The kernels for one instruction set. */
struct KernelSet
{
    const char* name;

    void (*multiply) (const Product&, int num_frames);
    void (*tanh) (float* values, std::size_t count);
    void (*sigmoid) (float* values, std::size_t count);
};

/** Number of samples in the largest SIMD register. Rows need this much room after the last frame, because the kernels
    read and write whole registers. */
inline constexpr int max_lanes = 16;

/** Returns all versions that this processor supports, from the slowest to the fastest, followed by nullptr. */
const KernelSet* const* available();
const KernelSet& best();

} // namespace nam::kernels
