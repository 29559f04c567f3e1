#include "standalone/SoundChoice.h"

#include <algorithm>
#include <tuple>

namespace wrenamp
{
namespace
{

/** Returns true if JUCE has stored the default device under this name. It is the name of a sound server, or "default"
    when the player has defined the device in ~/.asoundrc. */
bool isDefaultDevice (const juce::String& name)
{
    const auto names = { "Default ALSA ", "Default Audio Device", "Playback/recording through the PulseAudio " };
    return name == "default"
           || std::any_of (names.begin(), names.end(), [&] (const char* start) { return name.startsWith (start); });
}

} // namespace

juce::String describeProblem (const juce::String& device, const juce::String& problem)
{
    return "The device \"" + device.upToFirstOccurrenceOf (";", false, false) + "\" " + problem;
}

FoundChoice findChoice (SoundChoice choice, const juce::StringArray& outputs, const juce::StringArray& inputs)
{
    if (choice.output.isEmpty() && choice.input.isEmpty())
        return { "No sound device is chosen", {} };

    for (const auto& [name, existing, defaultName] :
         { std::tie (choice.input, inputs, defaultInputName), std::tie (choice.output, outputs, defaultOutputName) })
    {
        if (name.isEmpty() || existing.contains (name))
            continue;
        if (choice.type != "ALSA" || ! isDefaultDevice (name) || ! existing.contains (defaultName))
            return { describeProblem (name, "is not available"), {} };
        name = defaultName;
    }
    return { {}, choice };
}

} // namespace wrenamp
