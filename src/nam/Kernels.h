#pragma once

#include <cstddef>

/** The inner loops of the models, in one version for each kind of processor.

    Signals lie in rows here: one channel after the other, its samples side by side. So a vector register holds
    neighbouring samples of one channel, and any number of channels fills it. */
namespace nam::kernels
{

/** Channels of a signal; a row starts `stride` samples after the one before. */
struct Rows
{
    const float* first;
    std::ptrdiff_t stride;
    int count;
};

/** output[o] = bias[o] + the sum of weight[o][i] * input[i] + addend[o], for whole rows. */
struct Product
{
    const float* weights; // the biases of all outputs, then for each input row the weights of all outputs
    const Rows* inputs;
    int numInputs;
    const float* addend; // null for none
    std::ptrdiff_t addendStride;
    float* output;
    std::ptrdiff_t outputStride;
    int numOutputs;
};

struct Version
{
    const char* name;

    void (*multiply) (const Product&, int numFrames);
    void (*tanh) (float* values, std::size_t count);
    void (*sigmoid) (float* values, std::size_t count);
    /** Replaces rows by their tanh and adds the result to other rows. */
    void (*tanhAndAdd) (
        float* rows, std::ptrdiff_t stride, float* sums, std::ptrdiff_t sumStride, int numRows, int numFrames);
};

/** Whole registers are read and written, so rows need room for this many samples behind the last frame. */
inline constexpr int maxLanes = 16;

/** All versions that this processor runs, from the plainest to the fastest; a null pointer ends them. */
const Version* const* available();
const Version& best();

} // namespace nam::kernels
