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

enum class Curve
{
    tanh,
    leaky // times the slope below 0
};

/** output[o] = bias[o] + the sum of weight[o][i] * input[i], for whole rows; then perhaps more. */
struct Product
{
    const float* weights; // the biases of all outputs, then for each input row the weights of all outputs
    const Rows* inputs;
    int numInputs;
    float* output;
    std::ptrdiff_t outputStride;
    int numOutputs;
    /** Where the output is written once more, as a distance from its first place; 0 for nowhere. */
    std::ptrdiff_t copyDistance = 0;

    /** Rows that are added to the output; null for none. */
    const float* addend = nullptr;
    std::ptrdiff_t addendStride = 0;

    /** Rows to which the output is added once the curve has bent it; null for neither. */
    float* bentSums = nullptr;
    std::ptrdiff_t bentSumsStride = 0;
    Curve curve = Curve::tanh;
    float slope = 0.0f;
};

struct Version
{
    const char* name;

    void (*multiply) (const Product&, int numFrames);
    void (*tanh) (float* values, std::size_t count);
    void (*sigmoid) (float* values, std::size_t count);
};

/** Whole registers are read and written, so rows need room for this many samples behind the last frame. */
inline constexpr int maxLanes = 16;

/** All versions that this processor runs, from the plainest to the fastest; a null pointer ends them. */
const Version* const* available();
const Version& best();

} // namespace nam::kernels
