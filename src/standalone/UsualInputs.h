#pragma once

#include "standalone/InputWatch.h"

#include <juce_data_structures/juce_data_structures.h>

namespace wrenamp
{

/** Remembers which inputs the player has used with the default device, whose input the desktop chooses. If none of them
    is connected when the program starts, the desktop chooses another one, perhaps a microphone in front of the
    loudspeakers. That input is muted until one of the usual ones is connected again. */
class UsualInputs
{
public:
    UsualInputs (juce::PropertySet&, const juce::Value& isMuted);

    /** Call before the device starts and then regularly. Pass inputs without names while another device plays. */
    void update (const InputWatch::Inputs&);

    /** Call when the player has just chosen the current input, so that it is not muted. */
    void accept() { isAtStart = false; }

private:
    void mute (bool);

    juce::PropertySet& settings;
    juce::Value isMuted; // the "Mute audio input" switch of the settings dialog
    bool isAtStart = true;
};

} // namespace wrenamp
