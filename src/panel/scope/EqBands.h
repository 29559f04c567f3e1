#pragma once

#include "capture/ToneControls.h"

#include <juce_graphics/juce_graphics.h>

#include <functional>
#include <vector>

namespace wrenamp
{

/** A knob of the equaliser. */
struct EqBand
{
    juce::String label;
    juce::Colour colour;
    juce::String parameterId;
    int steps = 0;         // number of captured positions
    bool isGain = false;   // in dB; otherwise the device's own control
    double markerHz = 0.0; // the frequency that the control changes most; 0 if unknown

    /** Only for a control that sets the previous band's frequency: returns that frequency as text for a position of the
        control from 0 to 1. */
    std::function<juce::String (double)> frequencyText {};
};

std::vector<EqBand> standardBands (bool bass);

/** Returns a band for each of the device's tone controls that is a knob and not a switch. */
std::vector<EqBand> deviceBands (const std::vector<mossgate::rigplayer::ToneControl>&);

} // namespace wrenamp
