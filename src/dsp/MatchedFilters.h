#pragma once

#include "dsp/Biquad.h"

#include <array>

namespace wrenamp::dsp
{

// Filters that keep the shape of their analogue models up to the top of the spectrum, where the usual digital designs
// are squeezed together.

/** A high-pass or low-pass of up to 48 dB per octave. Run the first `count` sections one after the other. */
struct CutSections
{
    std::array<BiquadCoefficients, 4> sections;
    int count = 0;
};

/** Slopes other than 6, 18, 24 and 48 dB per octave count as 12. The corner is held between 10 Hz and the top of the
    spectrum; without a number for it nothing is cut. */
CutSections designCut (bool highPass, int slope, double cornerHz, double sampleRate) noexcept;

/** The slope for a value of one of the "slope" choices. */
int cutSlope (float choice) noexcept;

/** `gain` is linear. A cut is the exact inverse of the boost by as much. */
BiquadCoefficients designPeak (double centreHz, double sampleRate, double q, double gain) noexcept;

BiquadCoefficients designShelf (bool high, double cornerHz, double sampleRate, double gain) noexcept;

} // namespace wrenamp::dsp
