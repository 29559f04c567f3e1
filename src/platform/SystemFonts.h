#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp::platform
{

/** Returns the data of the installed font that contains the letter and suits the user's language best. Empty when no
    font contains it. */
juce::MemoryBlock fontWith (juce::juce_wchar letter);

} // namespace wrenamp::platform
