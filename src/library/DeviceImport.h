#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp::device
{

/** A rig pack or a single capture. */
bool isDeviceSource (const juce::File&);

struct DeviceImport
{
    bool imported = false;      // at least one device is in the library now
    juce::StringArray shipped;  // names of the packs that were refused because the edition brings them
    juce::StringArray unlisted; // files that no list shows: they are neither pedal nor amplifier
};

/** Copies devices into the user's library. A pack takes the place of those with the same rig id, which go to the trash.
    Paths that are no devices and copies that fail are left out. */
DeviceImport importDevices (const juce::String& productCode, const juce::StringArray& paths);

} // namespace wrenamp::device
