#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <string>
#include <string_view>

namespace wrenamp
{

// Binary data as the framework writes it into XML, at a speed that suits megabytes.

std::string binaryToText (const juce::MemoryBlock&);
/** Nothing when a single character is wrong. */
std::optional<juce::MemoryBlock> binaryFromText (std::string_view);

} // namespace wrenamp
