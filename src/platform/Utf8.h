#pragma once

#include <juce_core/juce_core.h>

#include <cstddef>
#include <string_view>

namespace wrenamp::platform
{

/** Returns the offset of the first byte that is not valid UTF-8, or npos. JUCE's own check misses some errors. */
std::size_t findInvalidUtf8 (std::string_view);

/** Converts UTF-8 to a juce::String. */
juce::String textOf (std::string_view utf8);

/** Returns the UTF-8 bytes of a string, which must outlive the view. */
std::string_view viewOf (const juce::String&);

} // namespace wrenamp::platform
