#pragma once

namespace wrenamp::dsp
{

// Fast enough to call for every sample. The results are identical to the last bit on every machine.

// Both return NaN when |x| is 2^24 or more.
double polySin (double x) noexcept;
double polyTan (double x) noexcept;

double fastLog2 (double x) noexcept;
double fastPow2 (double x) noexcept;

} // namespace wrenamp::dsp
