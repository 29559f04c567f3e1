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
    int steps = 0;         // that the device was captured at
    bool isGain = false;   // in dB; otherwise the device's own control
    double markerHz = 0.0; // where it works, when that is known

    /** Set for a control that moves the band before it: the frequency at a position, 0 to 1. */
    std::function<juce::String (double)> frequencyText {};
};

std::vector<EqBand> standardBands (bool bass);

/** The tone controls of a device that can be turned. */
std::vector<EqBand> deviceBands (const std::vector<mossgate::rigplayer::ToneControl>&);

} // namespace wrenamp
