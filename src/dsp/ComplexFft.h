#pragma once

#include <complex>

namespace wrenamp::dsp
{

/** Transforms `size` complex values, a power of two; the inverse is not scaled. For a measurement now and then: it
   needs no preparation. Whatever transforms regularly has RealFft, which is far faster. */
void fftInPlace (std::complex<float>* data, int size, bool inverse) noexcept;

} // namespace wrenamp::dsp
