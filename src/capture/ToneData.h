#pragma once

#include "dsp/Biquad.h"

#include <array>
#include <vector>

namespace mossgate::rigplayer
{

/** The frequency responses of a device's tone controls, for display. Index 0 is before its captures, index 1 after
    them. */
struct ToneData
{
    std::vector<double> frequencies; // Hz, ascending

    /** Sum of the measured curves in dB, one value for each frequency; empty when there are none. */
    std::array<std::vector<double>, 2> curvesDb;

    /** All sections, including those that exceed the limit of the equaliser and are not played. */
    std::array<std::vector<wrenamp::dsp::BiquadCoefficients>, 2> sections;
    int droppedSections = 0; // sections over that limit in the last update

    double sampleRate = 48000.0; // for which the sections are designed
};

} // namespace mossgate::rigplayer
