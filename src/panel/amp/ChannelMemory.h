#pragma once

#include "library/DeviceLibrary.h"

#include <juce_audio_processors/juce_audio_processors.h>

/** What the state remembers of the devices that were left last: how the dials of each stood, and when that was. */
namespace wrenamp
{

/** The parameters that each device has its own values of. */
juce::StringArray deviceDialIds (const juce::AudioProcessorValueTreeState&);

/** What a device is called in its node and in what is exported. */
juce::String channelKey (const device::DeviceLibrary::Pack&);

/** The device's own node below the parent, else the one that all devices of its key once shared, else an invalid tree.
 */
juce::ValueTree channelNode (const juce::ValueTree& parent, const device::DeviceLibrary::Pack&);

/** Notes how the dials stand, as those of the device that is left last. */
void rememberDials (juce::AudioProcessorValueTreeState&, const device::DeviceLibrary::Pack& left);

/** Puts the dials where a device was left; where it never was, its own dials stand at their defaults. */
void recallDials (juce::AudioProcessorValueTreeState&, const device::DeviceLibrary::Pack& chosen);

/** The device that was left last; while none was, the one that its family prefers, or else the first. -1 without
    devices. */
int lastPlayed (const juce::ValueTree& state,
                const device::DeviceLibrary::Group&,
                const juce::Array<device::DeviceLibrary::Pack>& devices);

} // namespace wrenamp
