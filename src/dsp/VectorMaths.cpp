#include "dsp/VectorMaths.h"

#include "dsp/Vectors.h"

#include <cstddef>

namespace wrenamp::dsp
{

namespace
{
WREN_INLINE inline void rowsBody (const float* rows, int numRows, int length, const float* x, float* sums) noexcept
{
    for (int r = 0; r < numRows; ++r, rows += length)
    {
        Vector sum[4] = {}, a, b;
        int i = 0;
        for (; i + 4 * vectorWidth <= length; i += 4 * vectorWidth)
            for (int k = 0; k < 4; ++k)
            {
                load (a, rows + i + k * vectorWidth);
                load (b, x + i + k * vectorWidth);
                sum[k] += a * b;
            }
        for (; i + vectorWidth <= length; i += vectorWidth)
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
WREN_INLINE inline void convolveSome (const float* input, const float* taps, int numTaps, float* output) noexcept
{
    Vector sum[size_t { numVectors }] = {}, x;
    for (int t = 0; t < numTaps; ++t)
        for (int k = 0; k < numVectors; ++k)
        {
            load (x, input + k * vectorWidth - t);
            sum[k] += x * taps[t];
        }
    for (int k = 0; k < numVectors; ++k)
        store (output + k * vectorWidth, sum[k]);
}

WREN_INLINE inline void
convolveBody (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept
{
    int i = 0;
    for (; i + 8 * vectorWidth <= numSamples; i += 8 * vectorWidth)
        convolveSome<8> (input + i, taps, numTaps, output + i);
    for (; i + 4 * vectorWidth <= numSamples; i += 4 * vectorWidth)
        convolveSome<4> (input + i, taps, numTaps, output + i);
    for (; i + vectorWidth <= numSamples; i += vectorWidth)
        convolveSome<1> (input + i, taps, numTaps, output + i);
    for (; i < numSamples; ++i)
    {
        auto sum = 0.0f;
        for (int t = 0; t < numTaps; ++t)
            sum += taps[t] * input[i - t];
        output[i] = sum;
    }
}

} // namespace

void multiplyRows (const float* rows, int numRows, int length, const float* x, float* sums) noexcept
{
    runVectorised ([=]() WREN_INLINE { rowsBody (rows, numRows, length, x, sums); });
}

void convolveBlock (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept
{
    runVectorised ([=]() WREN_INLINE { convolveBody (input, taps, numTaps, output, numSamples); });
}

} // namespace wrenamp::dsp
