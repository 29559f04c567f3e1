#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** The sound devices that the player has chosen. An empty name means that there is no output or no input. */
struct SoundChoice
{
    juce::String type; // JUCE's type of the device: "ALSA" or "JACK"
    juce::String output, input;

    bool operator== (const SoundChoice&) const = default;
};

/** The devices to open for a stored choice. */
struct FoundChoice
{
    juce::String problem; // an error message; if it is not empty, no device may be opened
    SoundChoice choice;   // with the current names of the devices
};

/** Finds the chosen devices among those that are connected. Never replaces a missing device by a different one, because
    a microphone near the loudspeakers would cause feedback. */
FoundChoice findChoice (SoundChoice, const juce::StringArray& outputs, const juce::StringArray& inputs);

/** Returns an error message that begins with the device's name, without the details that ALSA adds to it. */
juce::String describeProblem (const juce::String& device, const juce::String& problem);

inline constexpr auto defaultOutputName = "Default ALSA Output";
inline constexpr auto defaultInputName = "Default ALSA Input";

} // namespace wrenamp
