#pragma once

#include <juce_core/juce_core.h>

#include <map>
#include <string>

namespace wrenamp::device
{

/** What a capture file (.nam or .vodo) says about itself; empty when it says nothing or cannot be read. The answer is
   kept until the file's size or time changes, since the library is listed often and captures are large. */
std::map<std::string, std::string> captureMetadata (const juce::File&);

} // namespace wrenamp::device
