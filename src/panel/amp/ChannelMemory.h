#pragma once

#include "library/DeviceLibrary.h"

#include <juce_audio_processors/juce_audio_processors.h>

/** What the state remembers of every device that was played: how its dials stood when it was left, and when that was.
 */
namespace wrenamp
{

/** The parameters that each device has its own values of. */
juce::StringArray deviceDialIds (const juce::AudioProcessorValueTreeState&);

/** A device's node below the parent, or an invalid tree when there is none and none is to be made. */
juce::ValueTree channelNode (juce::ValueTree parent, const juce::String& key, bool create);

/** What a device's node is found by. */
juce::String channelKey (const device::DeviceLibrary::Pack&);

/** Notes how the dials stand, as those of the device that is left last. */
void rememberDials (juce::AudioProcessorValueTreeState&, const device::DeviceLibrary::Pack& left);

/** Puts the dials where a device was left; where it never was, its own dials stand at their defaults. */
void recallDials (juce::AudioProcessorValueTreeState&, const device::DeviceLibrary::Pack& chosen);

/** The device that was left last, and the first one while none was. -1 without devices. */
int lastPlayed (const juce::ValueTree& state,
                const device::DeviceLibrary::Group&,
                const juce::Array<device::DeviceLibrary::Pack>& devices);

} // namespace wrenamp
