#pragma once

#include "standalone/InputWatch.h"

#include <juce_data_structures/juce_data_structures.h>

namespace wrenamp
{

/** What the player plays through when the desktop chooses the input. At a start without any of them, the desktop hands
    over another one: perhaps a microphone in front of the loudspeakers. That one is muted until they are back. */
class UsualInputs
{
public:
    UsualInputs (juce::PropertySet&, const juce::Value& isMuted);

    /** To be called before the first sound, and then again and again. Without names while something else plays. */
    void look (const InputWatch::Inputs&);

    /** The player has just chosen what comes in. */
    void accept() { isAtStart = false; }

private:
    void mute (bool);

    juce::PropertySet& settings;
    juce::Value isMuted; // the player's own switch
    bool isAtStart = true;
};

} // namespace wrenamp
