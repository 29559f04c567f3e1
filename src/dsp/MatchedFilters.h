#pragma once

#include "dsp/Biquad.h"

#include <array>

namespace wrenamp::dsp
{

// Filter designs that match the response of their analogue models up to the Nyquist frequency. A bilinear transform
// would compress the response there.

/** A high-pass or low-pass of up to 48 dB per octave. Run the first `count` sections in series. */
struct CutSections
{
    std::array<BiquadCoefficients, 4> sections;
    int count = 0;
};

/** Designs a Butterworth filter. Slopes other than 6, 18, 24 and 48 dB per octave count as 12. The corner frequency is
    clamped to between 10 Hz and 0.49 times the sample rate. If it is not finite, the result has no sections. */
CutSections designCut (bool highPass, int slope, double cornerHz, double sampleRate) noexcept;

/** Converts the value of a "slope" parameter, an index from 0 to 4, to dB per octave. */
int cutSlope (float choice) noexcept;

/** `gain` is linear. A cut is the exact inverse of the boost with the reciprocal gain. */
BiquadCoefficients designPeak (double centreHz, double sampleRate, double q, double gain) noexcept;

BiquadCoefficients designShelf (bool high, double cornerHz, double sampleRate, double gain) noexcept;

} // namespace wrenamp::dsp
