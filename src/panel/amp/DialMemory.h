#pragma once

#include "library/DeviceLibrary.h"

#include <juce_audio_processors/juce_audio_processors.h>

/** Functions that keep the dial settings of recently used devices in the saved state, and the order of their use. */
namespace wrenamp
{

/** Returns the parameters whose values are remembered for each device. */
juce::StringArray deviceDialIds (const juce::AudioProcessorValueTreeState&);

/** Returns the device's key in the saved state and in the web export. */
juce::String channelKey (const device::DeviceLibrary::Pack&);

/** Returns the device's node below the parent. States of older versions have one node for all devices with the same
    key, which is returned if the device has none of its own. Returns an invalid tree if there is neither. */
juce::ValueTree channelNode (const juce::ValueTree& parent, const device::DeviceLibrary::Pack&);

/** Saves the current dial settings for a device. Call before another one is selected. */
void rememberDials (juce::AudioProcessorValueTreeState&, const device::DeviceLibrary::Pack&);

/** Restores the dial settings of a device. If none are saved, sets the device's own dials to their defaults. */
void recallDials (juce::AudioProcessorValueTreeState&, const device::DeviceLibrary::Pack&);

/** Returns the group's most recently used device. If none has been used, returns the preferred or else the first one,
    or -1 for an empty group. */
int lastPlayed (const juce::ValueTree& state,
                const device::DeviceLibrary::Group&,
                const juce::Array<device::DeviceLibrary::Pack>& devices);

} // namespace wrenamp
