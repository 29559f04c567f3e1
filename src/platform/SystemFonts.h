#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp::platform
{

/** The file of the system's font that suits the player's language best and has this letter; none when no font has it.
    A file with several fonts begins with one that has it as well. */
juce::File fontWith (juce::juce_wchar letter);

} // namespace wrenamp::platform
