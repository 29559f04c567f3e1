#pragma once

#include <juce_core/juce_core.h>

/** Where an edition's presets lie: one file each, named after the preset. */
namespace wrenamp::presets
{

/** Made when it is missing. */
juce::File presetsFolder (const juce::String& codeName);

/** The names of all stored presets, read from the disk, in natural order. */
juce::StringArray listPresetFiles (const juce::String& codeName);

/** The file of a stored preset, whatever its name; for a new one a file whose name every system allows. No file at all
    when nothing of the name can stand in a file's name. */
juce::File presetFile (const juce::String& codeName, const juce::String& name);

} // namespace wrenamp::presets
