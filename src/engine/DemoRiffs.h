#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

class AmpProcessor;

/** The recordings that an edition's demo player offers, if somebody put them on this machine. */
struct DemoRiffList
{
    juce::StringArray titles;
    juce::StringArray fileNames; // in the same order
    juce::File folder;
};

const DemoRiffList& devLoopFolders (bool isBass);

/** Whether at least one of them is there. */
bool devLoopsPresent (bool isBass);

/** Hands a riff to the demo player, from its beginning. False, and the player keeps what it has: it cannot be read. */
[[nodiscard]] bool loadDemoRiff (AmpProcessor&, int index);

} // namespace wrenamp
