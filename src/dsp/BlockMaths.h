#pragma once

namespace wrenamp::dsp
{

// For many values at once, in place, in a version for the processor at hand.

/** 20 log10 of normal positive numbers, to fifteen digits. */
void gainsToDb (double* values, int count) noexcept;
/** For values within a few hundred dB. */
void dbToGains (double* values, int count) noexcept;
/** To seven digits. */
void tanhOf (float* values, int count) noexcept;

} // namespace wrenamp::dsp
