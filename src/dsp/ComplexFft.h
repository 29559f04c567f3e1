#pragma once

#include <complex>

namespace wrenamp::dsp
{

/** FFT of `size` complex values. `size` must be a power of two. The inverse transform is not scaled. Needs no
    preparation, but is much slower than RealFft: use it only for occasional measurements. */
void fftInPlace (std::complex<float>* data, int size, bool inverse) noexcept;

} // namespace wrenamp::dsp
