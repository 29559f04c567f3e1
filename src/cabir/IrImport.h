#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** Returns true for an impulse response, a folder or a zip archive. */
bool isIrSource (const juce::File&);

/** Copies the impulse responses of a source to the destination folder, under an unused name. Returns the number of
    copied files. Files that cannot be copied completely are skipped. */
int importIrSource (const juce::File& source, const juce::File& destination);

/** Copies the impulse responses of a folder and its subfolders, and returns their number. Folders without impulse
    responses are not created. The target may lie inside the folder. */
int copyIrFolder (const juce::File& folder, const juce::File& target);

} // namespace wrenamp
