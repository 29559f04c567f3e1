#pragma once

#include <complex>

namespace wrenamp::dsp
{

/** Transforms `size` values, a power of two, for pictures and measurements: it needs no preparation but is slow. The
    inverse is not scaled. */
void fftInPlace (std::complex<float>* data, int size, bool inverse) noexcept;

} // namespace wrenamp::dsp
