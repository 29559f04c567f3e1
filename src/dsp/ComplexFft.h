#pragma once

#include <complex>

namespace wrenamp::dsp
{

/** FFT of `size` complex values, a power of two; the inverse is not scaled. Needs no preparation, for an occasional
    measurement. For regular transforms use RealFft, which is much faster. */
void fftInPlace (std::complex<float>* data, int size, bool inverse) noexcept;

} // namespace wrenamp::dsp
