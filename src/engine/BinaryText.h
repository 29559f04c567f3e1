#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <string>
#include <string_view>

namespace wrenamp
{

// Converts binary data to and from the text that JUCE stores in XML, fast enough for megabytes.

std::string binaryToText (const juce::MemoryBlock&);
/** Returns nullopt when the size or any character is wrong. */
std::optional<juce::MemoryBlock> binaryFromText (std::string_view);

} // namespace wrenamp
