#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** The devices that the player plays through. One without a name is switched off. */
struct SoundChoice
{
    juce::String type; // as the framework sorts them: "ALSA" or "JACK"
    juce::String output, input;

    bool operator== (const SoundChoice&) const = default;
};

/** What a stored choice comes down to among the devices that are there. */
struct FoundChoice
{
    juce::String problem; // while there is one, nothing may be opened
    SoundChoice choice;   // by the names of today
};

/** Looks for the chosen devices, and never for others: their microphone might stand in front of their loudspeakers. */
FoundChoice findChoice (SoundChoice, const juce::StringArray& outputs, const juce::StringArray& inputs);

/** For the player, who knows a card without the library's remarks on it. */
juce::String complaintAbout (const juce::String& device, const juce::String& problem);

inline constexpr auto defaultOutputName = "Default ALSA Output";
inline constexpr auto defaultInputName = "Default ALSA Input";

} // namespace wrenamp
