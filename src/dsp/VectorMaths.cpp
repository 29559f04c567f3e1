#include "dsp/VectorMaths.h"

#include <cstddef>
#include <cstring>

// The compiler may not reorder a sum of floats, so it leaves such loops scalar: the vectors are written out. A
// processor with shorter registers works on each one in pieces.
#define WREN_INLINE inline __attribute__ ((always_inline))

#if defined(__x86_64__)
#define WREN_TWO_VERSIONS 1
#define WREN_WIDE __attribute__ ((target ("avx2,fma")))
#endif

namespace wrenamp::dsp
{

namespace
{
constexpr int width = 8;
using Vector = float __attribute__ ((vector_size (width * sizeof (float))));

// Vectors travel by reference: as values their calling convention depends on the processor.
WREN_INLINE void load (Vector& v, const float* source) noexcept
{
    std::memcpy (&v, source, sizeof (v));
}
WREN_INLINE void store (float* target, const Vector& v) noexcept
{
    std::memcpy (target, &v, sizeof (v));
}

WREN_INLINE void rowsBody (const float* rows, int numRows, int length, const float* x, float* sums) noexcept
{
    for (int r = 0; r < numRows; ++r, rows += length)
    {
        Vector sum[4] = {}, a, b;
        int i = 0;
        for (; i + 4 * width <= length; i += 4 * width)
            for (int k = 0; k < 4; ++k)
            {
                load (a, rows + i + k * width);
                load (b, x + i + k * width);
                sum[k] += a * b;
            }
        for (; i + width <= length; i += width)
        {
            load (a, rows + i);
            load (b, x + i);
            sum[0] += a * b;
        }
        sum[0] = (sum[0] + sum[1]) + (sum[2] + sum[3]);
        auto total =
            ((sum[0][0] + sum[0][4]) + (sum[0][1] + sum[0][5])) + ((sum[0][2] + sum[0][6]) + (sum[0][3] + sum[0][7]));
        for (; i < length; ++i)
            total += rows[i] * x[i];
        sums[r] = total;
    }
}

template <int numVectors>
WREN_INLINE void convolveSome (const float* input, const float* taps, int numTaps, float* output) noexcept
{
    Vector sum[size_t { numVectors }] = {}, x;
    for (int t = 0; t < numTaps; ++t)
        for (int k = 0; k < numVectors; ++k)
        {
            load (x, input + k * width - t);
            sum[k] += x * taps[t];
        }
    for (int k = 0; k < numVectors; ++k)
        store (output + k * width, sum[k]);
}

WREN_INLINE void
convolveBody (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept
{
    int i = 0;
    for (; i + 8 * width <= numSamples; i += 8 * width)
        convolveSome<8> (input + i, taps, numTaps, output + i);
    for (; i + 4 * width <= numSamples; i += 4 * width)
        convolveSome<4> (input + i, taps, numTaps, output + i);
    for (; i + width <= numSamples; i += width)
        convolveSome<1> (input + i, taps, numTaps, output + i);
    for (; i < numSamples; ++i)
    {
        auto sum = 0.0f;
        for (int t = 0; t < numTaps; ++t)
            sum += taps[t] * input[i - t];
        output[i] = sum;
    }
}

WREN_INLINE void productsBody (const float* a, const float* b, float* sums, int count) noexcept
{
    int i = 0;
    for (; i + width <= count; i += width)
    {
        Vector ar, ai, br, bi, real, imaginary;
        load (ar, a + i);
        load (ai, a + count + i);
        load (br, b + i);
        load (bi, b + count + i);
        load (real, sums + i);
        load (imaginary, sums + count + i);
        real += ar * br;
        imaginary += ar * bi;
        real -= ai * bi;
        imaginary += ai * br;
        store (sums + i, real);
        store (sums + count + i, imaginary);
    }
    for (; i < count; ++i)
    {
        const auto ar = a[i], ai = a[count + i], br = b[i], bi = b[count + i];
        sums[i] += ar * br - ai * bi;
        sums[count + i] += ar * bi + ai * br;
    }
}

#ifdef WREN_TWO_VERSIONS
WREN_WIDE void rowsWide (const float* rows, int numRows, int length, const float* x, float* sums) noexcept
{
    rowsBody (rows, numRows, length, x, sums);
}

WREN_WIDE void convolveWide (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept
{
    convolveBody (input, taps, numTaps, output, numSamples);
}

WREN_WIDE void productsWide (const float* a, const float* b, float* sums, int count) noexcept
{
    productsBody (a, b, sums, count);
}

const bool wide = __builtin_cpu_supports ("avx2") && __builtin_cpu_supports ("fma");
#endif
} // namespace

void multiplyRows (const float* rows, int numRows, int length, const float* x, float* sums) noexcept
{
#ifdef WREN_TWO_VERSIONS
    if (wide)
        return rowsWide (rows, numRows, length, x, sums);
#endif
    rowsBody (rows, numRows, length, x, sums);
}

void convolveBlock (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept
{
#ifdef WREN_TWO_VERSIONS
    if (wide)
        return convolveWide (input, taps, numTaps, output, numSamples);
#endif
    convolveBody (input, taps, numTaps, output, numSamples);
}

void addComplexProducts (const float* a, const float* b, float* sums, int count) noexcept
{
#ifdef WREN_TWO_VERSIONS
    if (wide)
        return productsWide (a, b, sums, count);
#endif
    productsBody (a, b, sums, count);
}

} // namespace wrenamp::dsp
