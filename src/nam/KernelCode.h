// The inner loops, compiled once for each kind of processor by a source that defines LANES and VERSION first. The
// compiler may use instructions here that other processors lack, so nothing from outside may be instantiated: the
// linker would hand that copy to the whole program.

#include "nam/Kernels.h"

namespace nam::kernels
{

namespace
{

using Vector = float __attribute__ ((vector_size (LANES * sizeof (float))));
using Mask = int __attribute__ ((vector_size (LANES * sizeof (int))));

inline Vector load (const float* from)
{
    Vector v;
    __builtin_memcpy (&v, from, sizeof v);
    return v;
}

inline void store (float* to, Vector v)
{
    __builtin_memcpy (to, &v, sizeof v);
}

inline Vector splat (float value)
{
    return value - Vector {};
}

/** As many neighbouring registers of each output as keep the multipliers busy and fit into the register file. */
constexpr int widthFor (int outputs)
{
    return outputs >= SUMS ? 1 : SUMS / outputs > 8 ? 8 : SUMS / outputs;
}

template <int Outputs, int Width>
void runTile (const Product& product, int firstOutput, int frame)
{
    const float* weights = product.weights + firstOutput;
    Vector sums[std::size_t { Outputs }][std::size_t { Width }];
    for (int o = 0; o < Outputs; ++o)
        for (int w = 0; w < Width; ++w)
            sums[o][w] = splat (weights[o]);

    for (int i = 0; i < product.numInputs; ++i)
    {
        const auto rows = product.inputs[i];
        const float* row = rows.first + frame;
        for (int r = 0; r < rows.count; ++r, row += rows.stride)
        {
            weights += product.numOutputs;
            Vector samples[std::size_t { Width }];
            for (int w = 0; w < Width; ++w)
                samples[w] = load (row + w * LANES);
            for (int o = 0; o < Outputs; ++o)
            {
                const auto weight = splat (weights[o]);
                for (int w = 0; w < Width; ++w)
                    sums[o][w] += weight * samples[w];
            }
        }
    }

    for (int o = 0; o < Outputs; ++o)
    {
        const auto row = firstOutput + o;
        for (int w = 0; w < Width; ++w)
        {
            const auto offset = frame + w * LANES;
            if (product.addend != nullptr)
                sums[o][w] += load (product.addend + row * product.addendStride + offset);
            store (product.output + row * product.outputStride + offset, sums[o][w]);
        }
    }
}

template <int Outputs, int Width>
void runTiles (const Product& product, int firstOutput, int frame, int numFrames)
{
    for (; frame + (Width - 1) * LANES < numFrames; frame += Width * LANES)
        runTile<Outputs, Width> (product, firstOutput, frame);
    if constexpr (Width > 1)
        if (frame < numFrames)
            runTiles<Outputs, Width / 2> (product, firstOutput, frame, numFrames);
}

/** Runs up to Outputs outputs together and returns how many. */
template <int Outputs>
int runOutputs (const Product& product, int firstOutput, int numFrames)
{
    if constexpr (Outputs > 1)
        if (product.numOutputs - firstOutput < Outputs)
            return runOutputs<Outputs - 1> (product, firstOutput, numFrames);
    runTiles<Outputs, widthFor (Outputs)> (product, firstOutput, 0, numFrames);
    return Outputs;
}

void multiply (const Product& product, int numFrames)
{
    // A block that fits one register leaves room for more outputs at a time.
    for (int output = 0; output < product.numOutputs;)
        output += numFrames <= LANES ? runOutputs<SHORT_OUTPUTS> (product, output, numFrames)
                                     : runOutputs<OUTPUTS> (product, output, numFrames);
}

/** x P(x^2) / Q(x^2), the smallest relative error (1.7e-8) up to 8.8, where tanh has become 1. */
inline Vector tanhOf (Vector x)
{
    constexpr float limit = 8.8f;
    x = x > limit ? splat (limit) : x; // not-a-number passes both
    x = x < -limit ? splat (-limit) : x;

    const auto u = x * x;
    auto p = u * 1.37147395402e-8f + 2.08654382297e-5f;
    p = u * p + 3.51105630693e-3f;
    p = u * p + 0.133940225815f;
    p = u * p + 0.999999983422f;
    auto q = u * 7.92281564845e-7f + 3.31100182008e-4f;
    q = u * q + 0.0259357406373f;
    q = u * q + 0.46727341392f;
    q = u * q + 1.0f;
    return x * p / q;
}

inline Vector sigmoidOf (Vector x)
{
    return 0.5f + 0.5f * tanhOf (0.5f * x);
}

template <Vector (*function) (Vector)>
void apply (float* values, std::size_t count)
{
    std::size_t i = 0;
    for (; i + LANES <= count; i += LANES)
        store (values + i, function (load (values + i)));

    if (i < count)
    {
        float rest[LANES] = {};
        __builtin_memcpy (rest, values + i, (count - i) * sizeof (float));
        store (rest, function (load (rest)));
        __builtin_memcpy (values + i, rest, (count - i) * sizeof (float));
    }
}

void tanhAndAdd (float* rows, std::ptrdiff_t stride, float* sums, std::ptrdiff_t sumStride, int numRows, int numFrames)
{
    for (int row = 0; row < numRows; ++row, rows += stride, sums += sumStride)
        for (int frame = 0; frame < numFrames; frame += LANES)
        {
            const auto result = tanhOf (load (rows + frame));
            store (rows + frame, result);
            store (sums + frame, load (sums + frame) + result);
        }
}

} // namespace

extern const Version VERSION;
const Version VERSION { NAME, multiply, apply<tanhOf>, apply<sigmoidOf>, tanhAndAdd };

} // namespace nam::kernels
