#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp
{

/** Where the player saves the first one: among the documents, or in the home folder of who has none. */
juce::File folderForStates();

} // namespace wrenamp
