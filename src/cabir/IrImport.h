#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** An impulse response, any folder, or a zip archive. */
bool isIrSource (const juce::File&);

/** Brings the impulse responses of a source into the destination folder, under a name of their own. Returns how many
    files arrived whole; what fails is left out. */
int importIrSource (const juce::File& source, const juce::File& destination);

/** Copies the impulse responses of a folder and its sub-folders, and returns how many. A folder without any is not
   made. The target may lie inside the folder. */
int copyIrFolder (const juce::File& folder, const juce::File& target);

} // namespace wrenamp
