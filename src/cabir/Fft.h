#pragma once

#include "cabir/Maths.h"

#include <vector>

namespace cabir::synth
{

/** Computes an FFT in place, without scaling. The number of values must be a power of two. */
void fftInPlace (std::vector<Complex>& values, bool inverse);

} // namespace cabir::synth
