// The kernels. A source file for each instruction set includes this file after defining NAME, VERSION, LANES (samples
// per SIMD register) and ACCUMULATORS (how many registers hold sums).
// Do not use inline functions or templates from other headers here. They would be compiled for this instruction set,
// and the linker may choose that copy for the whole program, which would then crash on other processors.

#include "nam/Kernels.h"

// Element-wise minimum and maximum. The source files define them with intrinsics where they can, because GCC does not
// recognise these expressions.
#ifndef LOWER
#define LOWER(a, b) ((a) < (b) ? (a) : (b))
#define HIGHER(a, b) ((b) < (a) ? (a) : (b))
#endif

namespace nam::kernels
{

namespace
{

using Vector = float __attribute__ ((vector_size (LANES * sizeof (float))));
// Unaligned vector in memory. This is a typedef because some compilers ignore the alignment in a `using` declaration.
typedef float LooseVector __attribute__ ((vector_size (LANES * sizeof (float)), aligned (4)));

inline Vector load (const float* from)
{
    return *reinterpret_cast<const LooseVector*> (from);
}

inline void store (float* to, Vector v)
{
    *reinterpret_cast<LooseVector*> (to) = v;
}

inline Vector splat (float value)
{
    return value - Vector {};
}

/** Approximates tanh by x * P (x^2) / Q (x^2) with a relative error of 1.7e-8. Beyond 8.8, tanh is nearly 1. */
inline Vector tanhOf (Vector x)
{
    constexpr float limit = 8.8f;
    x = HIGHER (splat (-limit), LOWER (splat (limit), x)); // this order of the operands preserves NaN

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

/** Calls `work` for each accumulator of a tile. The loops must be unrolled: otherwise the compiler keeps the
    accumulators in memory instead of registers. */
template <int Outputs, int Width, typename Work>
inline __attribute__ ((always_inline)) void forEachSum (const Work& work)
{
#pragma GCC unroll 16
    for (int output = 0; output < Outputs; ++output)
#pragma GCC unroll 8
        for (int part = 0; part < Width; ++part)
            work (output, part);
}

/** Computes `Outputs` outputs for `Width` registers of consecutive samples, with all accumulators in registers. */
template <int Outputs, int Width>
void runTile (const Product& product, int firstOutput, int frame)
{
    const float* weights = product.weights + firstOutput;
    Vector sums[std::size_t { Outputs }][std::size_t { Width }];
    const auto forEach = [] (const auto& work) { forEachSum<Outputs, Width> (work); };
    // The address in `rows` that belongs to an accumulator.
    const auto place = [firstOutput, frame] (auto* rows, std::ptrdiff_t stride, int output, int part)
    { return rows + (firstOutput + output) * stride + frame + part * LANES; };

    forEach ([&] (int output, int part) { sums[output][part] = splat (weights[output]); });

    for (int i = 0; i < product.numInputs; ++i)
    {
        const auto rows = product.inputs[i];
        const float* row = rows.first + frame;
        for (int r = 0; r < rows.count; ++r, row += rows.stride)
        {
            weights += product.numOutputs;
            Vector samples[std::size_t { Width }];
            forEachSum<1, Width> ([&] (int, int part) { samples[part] = load (row + part * LANES); });
            forEach ([&] (int output, int part) { sums[output][part] += splat (weights[output]) * samples[part]; });
        }
    }

    if (product.addend != nullptr)
        forEach ([&, stride = product.addendStride] (int output, int part)
                 { sums[output][part] += load (place (product.addend, stride, output, part)); });

    if (product.activatedSums != nullptr)
    {
        if (product.curve == Curve::tanh)
            forEach ([&] (int output, int part) { sums[output][part] = tanhOf (sums[output][part]); });
        else
            forEach (
                [&, slope = product.slope] (int output, int part)
                {
                    const auto sum = sums[output][part];
                    sums[output][part] = sum > 0.0f ? sum : sum * slope;
                });

        forEach (
            [&, stride = product.activatedSumsStride] (int output, int part)
            {
                float* activatedSum = place (product.activatedSums, stride, output, part);
                store (activatedSum, load (activatedSum) + sums[output][part]);
            });
    }

    const auto write = [&, stride = product.outputStride] (float* rows)
    { forEach ([&] (int output, int part) { store (place (rows, stride, output, part), sums[output][part]); }); };
    write (product.output);
    if (product.copyDistance != 0)
        write (product.output + product.copyDistance);
}

/** The versions of runTile() for one width, indexed by the number of outputs. */
template <int Width>
struct Tiles
{
    using Tile = void (*) (const Product&, int firstOutput, int frame);

    static constexpr int mostOutputs = ACCUMULATORS / Width;
    Tile tiles[std::size_t { mostOutputs + 1 }] = {};

    constexpr Tiles() { add<mostOutputs>(); }

    template <int Outputs>
    constexpr void add()
    {
        tiles[Outputs] = runTile<Outputs, Width>;
        if constexpr (Outputs > 1)
            add<Outputs - 1>();
    }
};

/** Returns the next piece when `left` is split into pieces of at most `most`, the last two about equally long. */
constexpr int nextPiece (int left, int most)
{
    return left <= most ? left : left < 2 * most ? (left + 1) / 2 : most;
}

/** Computes all outputs for `Width` registers of consecutive samples. */
template <int Width>
void runStrip (const Product& product, int frame)
{
    static constexpr Tiles<Width> all;
    for (int output = 0; output < product.numOutputs;)
    {
        const auto size = nextPiece (product.numOutputs - output, all.mostOutputs);
        all.tiles[size](product, output, frame);
        output += size;
    }
}

void multiply (const Product& product, int numFrames)
{
    // Each weight and each sample that is loaded should be used for several accumulators. With few outputs, this takes
    // more samples at a time.
    constexpr int usual = ACCUMULATORS / 4 < 3 ? ACCUMULATORS / 4 : 3;
    const auto widest = product.numOutputs <= ACCUMULATORS / 8 ? 8 : product.numOutputs <= ACCUMULATORS / 4 ? 4 : usual;

    using Strip = void (*) (const Product&, int frame);
    constexpr Strip strips[] = { runStrip<1>, runStrip<2>, runStrip<3>, runStrip<4>,
                                 runStrip<5>, runStrip<6>, runStrip<7>, runStrip<8> };
    const auto registers = (numFrames + LANES - 1) / LANES;
    for (int done = 0, width = 0; done < registers; done += width)
    {
        width = nextPiece (registers - done, widest);
        strips[width - 1](product, done * LANES);
    }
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

} // namespace

extern const KernelSet VERSION;
const KernelSet VERSION { NAME, multiply, apply<tanhOf>, apply<sigmoidOf> };

} // namespace nam::kernels
