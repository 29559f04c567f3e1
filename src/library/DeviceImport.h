#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp::device
{

/** Returns whether the file is a device pack or a single capture. */
bool isDeviceSource (const juce::File&);

struct DeviceImport
{
    bool imported = false;      // at least one device was added or was already in the library
    juce::StringArray shipped;  // names of packs that were not imported because they come with the program
    juce::StringArray unlisted; // imported files that are never listed, because they are neither pedal nor amplifier
};

/** Copies devices into the user's library. An imported pack replaces the user's packs with the same rig id, which are
    moved to the trash. Paths that are not devices and copies that fail are skipped. */
DeviceImport importDevices (const juce::String& productCode, const juce::StringArray& paths);

} // namespace wrenamp::device
