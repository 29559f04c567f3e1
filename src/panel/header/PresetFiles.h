#pragma once

#include <juce_core/juce_core.h>

/** The files of an edition's presets. Each preset has a file that is named after it. */
namespace wrenamp::presets
{

/** Returns the folder, which is created if it is missing. */
juce::File presetsFolder (const juce::String& codeName);

/** Reads the names of all stored presets from the disk. Returns them in natural order. */
juce::StringArray listPresetFiles (const juce::String& codeName);

/** Returns the file of a stored preset, or the one to create for a new preset. Characters that are not allowed in file
    names are removed from the name of a new file. Returns an empty juce::File if no others remain. */
juce::File presetFile (const juce::String& codeName, const juce::String& name);

} // namespace wrenamp::presets
