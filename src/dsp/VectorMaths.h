#pragma once

namespace wrenamp::dsp
{

// The inner loops of all convolution, in a version for the processor at hand. No buffer needs an alignment.

/** One sum for each row of a matrix: sums[r] = rows[r * length + i] * x[i], added up over i. */
void multiplyRows (const float* rows, int numRows, int length, const float* x, float* sums) noexcept;

/** output[i] = taps[t] * input[i - t], added up over t: `numTaps - 1` older samples lie in front of `input`. The output
    is another buffer. */
void convolveBlock (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept;

} // namespace wrenamp::dsp
