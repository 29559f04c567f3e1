#pragma once

#include "dsp/Biquad.h"

#include <array>
#include <vector>

namespace mossgate::rigplayer
{

/** What the tone controls of a device do to the sound, before its capture (index 0) and after it (1). */
struct ToneData
{
    std::vector<double> frequencies; // Hz, ascending

    /** Sum of the measured curves in dB, one value for each frequency; empty when there are none. */
    std::array<std::vector<double>, 2> curvesDb;

    /** Every section, those that are too many to be played included. */
    std::array<std::vector<wrenamp::dsp::BiquadCoefficients>, 2> sections;
    int droppedSections = 0; // of the last rebuild

    double sampleRate = 48000.0; // what the sections are designed for
};

} // namespace mossgate::rigplayer
