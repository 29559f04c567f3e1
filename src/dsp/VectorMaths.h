#pragma once

namespace wrenamp::dsp
{

/** The inner loop of all convolution, in a version for the processor at hand. No buffer needs an alignment.

    output[i] = taps[t] * input[i - t], added up over t: `numTaps - 1` older samples lie in front of `input`. The output
    is another buffer. */
void convolveBlock (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept;

} // namespace wrenamp::dsp
