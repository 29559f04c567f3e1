#pragma once

#include <juce_core/juce_core.h>

namespace wrenamp::platform
{

/** The system's font that suits the player's language best and has this letter; empty when no font has it. */
juce::MemoryBlock fontWith (juce::juce_wchar letter);

} // namespace wrenamp::platform
