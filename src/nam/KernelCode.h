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

/** Copies the value to all lanes. Subtracting zero also preserves -0. */
inline Vector splat (float value)
{
    return value - Vector {};
}

/** Approximates tanh by x * P (x^2) / Q (x^2) with a relative error of 1.7e-8. Beyond 8.8, tanh is nearly 1. */
inline Vector tanh_of (Vector x)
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

inline Vector sigmoid_of (Vector x)
{
    return 0.5f + 0.5f * tanh_of (0.5f * x);
}

/** Calls `work` for each accumulator of a tile. The loops must be unrolled: otherwise the compiler keeps the
    accumulators in memory instead of registers. */
template <int Outputs, int Width, typename Work>
inline __attribute__ ((always_inline)) void for_each_sum (const Work& work)
{
#pragma GCC unroll 16
    for (int output = 0; output < Outputs; ++output)
#pragma GCC unroll 8
        for (int part = 0; part < Width; ++part)
            work (output, part);
}

/** Computes `Outputs` outputs for `Width` registers of consecutive samples, with all accumulators in registers. */
template <int Outputs, int Width>
void run_tile (const Product& product, int first_output, int frame)
{
    const float* weights = product.weights + first_output;
    Vector sums[std::size_t { Outputs }][std::size_t { Width }];
    const auto for_each = [] (const auto& work) { for_each_sum<Outputs, Width> (work); };
    // Returns the address in `rows` that belongs to an accumulator.
    const auto address = [first_output, frame] (auto* rows, std::ptrdiff_t stride, int output, int part)
    { return rows + (first_output + output) * stride + frame + part * LANES; };

    for_each ([&] (int output, int part) { sums[output][part] = splat (weights[output]); });

    for (int i = 0; i < product.num_inputs; ++i)
    {
        const auto rows = product.inputs[i];
        const float* row = rows.first + frame;
        for (int r = 0; r < rows.count; ++r, row += rows.stride)
        {
            weights += product.num_outputs;
            Vector samples[std::size_t { Width }];
            for_each_sum<1, Width> ([&] (int, int part) { samples[part] = load (row + part * LANES); });
            for_each ([&] (int output, int part) { sums[output][part] += splat (weights[output]) * samples[part]; });
        }
    }

    if (product.addend != nullptr)
        for_each ([&, stride = product.addend_stride] (int output, int part)
                  { sums[output][part] += load (address (product.addend, stride, output, part)); });

    if (product.activated_sums != nullptr)
    {
        if (product.curve == Curve::tanh)
            for_each ([&] (int output, int part) { sums[output][part] = tanh_of (sums[output][part]); });
        else
            for_each (
                [&, slope = product.slope] (int output, int part)
                {
                    const auto sum = sums[output][part];
                    sums[output][part] = sum > 0.0f ? sum : sum * slope;
                });

        for_each (
            [&, stride = product.activated_sums_stride] (int output, int part)
            {
                float* activated_sum = address (product.activated_sums, stride, output, part);
                store (activated_sum, load (activated_sum) + sums[output][part]);
            });
    }

    const auto write = [&, stride = product.output_stride] (float* rows)
    { for_each ([&] (int output, int part) { store (address (rows, stride, output, part), sums[output][part]); }); };
    write (product.output);
    if (product.copy_distance != 0)
        write (product.output + product.copy_distance);
}

/** The versions of run_tile() for one width, indexed by the number of outputs. */
template <int Width>
struct Tiles
{
    using Tile = void (*) (const Product&, int first_output, int frame);

    static constexpr int max_outputs = ACCUMULATORS / Width;
    Tile tiles[std::size_t { max_outputs + 1 }] = {};

    constexpr Tiles() { Add<max_outputs>(); }

    template <int Outputs>
    constexpr void Add()
    {
        tiles[Outputs] = run_tile<Outputs, Width>;
        if constexpr (Outputs > 1)
            Add<Outputs - 1>();
    }
};

/** Splits `remaining` into parts of at most `max`, the last two of about the same size. Returns the first part. */
constexpr int next_part (int remaining, int max)
{
    return remaining <= max ? remaining : remaining < 2 * max ? (remaining + 1) / 2 : max;
}

/** Computes all outputs for `Width` registers of consecutive samples. */
template <int Width>
void run_strip (const Product& product, int frame)
{
    static constexpr Tiles<Width> all;
    for (int output = 0; output < product.num_outputs;)
    {
        const auto size = next_part (product.num_outputs - output, all.max_outputs);
        all.tiles[size](product, output, frame);
        output += size;
    }
}

void multiply (const Product& product, int num_frames)
{
    // Each weight and each sample that is loaded should be used for several accumulators. With few outputs, this takes
    // more samples at a time.
    constexpr int default_width = ACCUMULATORS / 4 < 3 ? ACCUMULATORS / 4 : 3;
    const auto max_width = product.num_outputs <= ACCUMULATORS / 8   ? 8
                           : product.num_outputs <= ACCUMULATORS / 4 ? 4
                                                                     : default_width;

    using Strip = void (*) (const Product&, int frame);
    constexpr Strip strips[] = { run_strip<1>, run_strip<2>, run_strip<3>, run_strip<4>,
                                 run_strip<5>, run_strip<6>, run_strip<7>, run_strip<8> };
    const auto num_registers = (num_frames + LANES - 1) / LANES;
    for (int done = 0, width = 0; done < num_registers; done += width)
    {
        width = next_part (num_registers - done, max_width);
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
const KernelSet VERSION { NAME, multiply, apply<tanh_of>, apply<sigmoid_of> };

} // namespace nam::kernels
