#pragma once

#include "cabir/Maths.h"

#include <vector>

namespace cabir::synth
{

/** Transforms a power of two of values in place, without scaling. */
void fftInPlace (std::vector<Complex>& values, bool inverse);

} // namespace cabir::synth
