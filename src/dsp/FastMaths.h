#pragma once

namespace wrenamp::dsp
{

// Cheap enough to call for every sample, and the same to the last bit on every machine.

/** Not a number from 2^24 on. */
double polySin (double x) noexcept;
double polyTan (double x) noexcept;

double fastLog2 (double x) noexcept;
double fastPow2 (double x) noexcept;

} // namespace wrenamp::dsp
