#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** A sound server whose microphone, or whose guitar, is unplugged goes on with another input: with one that stands in
    front of the loudspeakers, or with what they play. This tells when the guitar is no longer what comes in. */
class InputWatch
{
public:
    /** Inputs go by name. Before the server has given us any, the name is empty. */
    struct Inputs
    {
        juce::StringArray existing;
        juce::String current;
        bool isOwnSound = false; // the current one hears what we play
    };

    /** Whether the current input may be heard. */
    bool allows (const Inputs&);

private:
    juce::String chosen;
    juce::String standIn; // what the server took when the chosen one went away
};

} // namespace wrenamp
