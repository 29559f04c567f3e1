#pragma once

#include <juce_core/juce_core.h>

#include <cstddef>
#include <string_view>

namespace wrenamp::platform
{

/** The offset of the first byte that is not UTF-8, or npos. The framework's own check lets some pass. */
std::size_t findInvalidUtf8 (std::string_view);

/** UTF-8 as the framework's text. */
juce::String textOf (std::string_view utf8);

} // namespace wrenamp::platform
