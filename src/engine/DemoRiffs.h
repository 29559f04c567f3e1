#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

class AmpProcessor;

/** The recordings that an edition's demo player looks for. They do not come with the program. */
struct DemoRiffList
{
    juce::StringArray titles;
    juce::StringArray fileNames; // in the same order
    juce::File folder;
};

const DemoRiffList& devLoopFolders (bool isBass);

/** Returns whether at least one of the recordings exists. */
bool devLoopsPresent (bool isBass);

/** Loads a riff into the demo player. Returns false, and keeps the present riff, when the file cannot be read. */
[[nodiscard]] bool loadDemoRiff (AmpProcessor&, int index);

} // namespace wrenamp
