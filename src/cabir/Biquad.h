#pragma once

#include "cabir/Cab.h"
#include "cabir/Maths.h"
#include "dsp/Biquad.h"

namespace cabir::synth
{

using Biquad = wrenamp::dsp::BiquadCoefficients;

/**
 * A second-order filter by type: "hp", "lp", "peak", "lowshelf" or "highshelf". Any other type passes everything. The
 * gain, in decibels, counts for the last three.
 */
Biquad designBiquad (double hz, double q, double gainDb, double sampleRate, std::string_view type);

/** One peaking filter for each entry. */
std::vector<Biquad> designPeaks (const std::vector<Peak>&, double sampleRate);

/** The response of the filters in a row, at `turns` cycles a sample. */
Complex responseOf (const std::vector<Biquad>&, double turns);

} // namespace cabir::synth
