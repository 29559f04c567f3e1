#pragma once

#include "cabir/Cab.h"
#include "cabir/Maths.h"
#include "dsp/Biquad.h"

namespace cabir::synth
{

using Biquad = wrenamp::dsp::BiquadCoefficients;

/** Designs a second-order filter. `type` is "hp", "lp", "peak", "lowshelf" or "highshelf"; any other type gives a
    filter that leaves the signal unchanged. The gain applies to the last three types only. */
Biquad designBiquad (double hz, double q, double gainDb, double sampleRate, std::string_view type);

/** Designs one peaking filter for each peak. */
std::vector<Biquad> designPeaks (const std::vector<Peak>&, double sampleRate);

/** Returns the complex response of the filters in series. `turns` is the frequency in cycles per sample. */
Complex responseOf (const std::vector<Biquad>&, double turns);

} // namespace cabir::synth
