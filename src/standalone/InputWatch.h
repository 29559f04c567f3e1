#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** Detects when the sound server has replaced the guitar by another input. After an interface is unplugged, a sound
    server continues with any input that is left: perhaps a microphone in front of the loudspeakers, or a recording of
    our own output. Both would cause feedback. */
class InputWatch
{
public:
    /** The names of the sound server's inputs. `current` is empty until the server has given us one. */
    struct Inputs
    {
        juce::StringArray existing;
        juce::String current;
        bool isOwnSound = false; // `current` records our own output
    };

    /** Returns false when the current input must be muted. Call after each change of the inputs. */
    bool allows (const Inputs&);

private:
    juce::String chosen;
    juce::String replacement; // the input that the server took when the chosen one was unplugged
};

} // namespace wrenamp
