#pragma once

namespace wrenamp::dsp
{

// Vectorised functions for whole buffers. They use AVX2 if the processor has it. Buffers need no alignment.

// These three work in place.

/** Converts gains to dB, accurate to 15 digits. The gains must be positive and not denormal. */
void gainsToDb (double* values, int count) noexcept;
/** Converts dB to gains. There is no range check: only for values within a few hundred dB. */
void dbToGains (double* values, int count) noexcept;
/** Replaces each value by its hyperbolic tangent, accurate to 7 digits. */
void tanhOf (float* values, int count) noexcept;

/** FIR filter: output[i] is the sum of taps[t] * input[i - t] over all t. The `numTaps - 1` samples before `input` must
    be readable: they are the past of the signal. `output` must not overlap `input`. */
void convolveBlock (const float* input, const float* taps, int numTaps, float* output, int numSamples) noexcept;

} // namespace wrenamp::dsp
