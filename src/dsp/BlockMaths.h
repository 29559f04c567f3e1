#pragma once

namespace wrenamp::dsp
{

// For many values at once, in a version for the processor at hand. No buffer needs an alignment.

// In place

/** 20 log10 of normal positive numbers, to fifteen digits. */
void gainsToDb (double* values, int count) noexcept;
/** For values within a few hundred dB. */
void dbToGains (double* values, int count) noexcept;
/** To seven digits. */
void tanhOf (float* values, int count) noexcept;

/** output[i] = taps[t] * input[i - t], added up over t: `numTaps - 1` older samples lie in front of `input`. The output
    is another buffer. */
void convolveBlock (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept;

} // namespace wrenamp::dsp
