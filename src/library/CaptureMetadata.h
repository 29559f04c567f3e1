#pragma once

#include <juce_core/juce_core.h>

#include <map>
#include <string>

namespace wrenamp::device
{

/** What a capture file (.nam or .vodo) says about itself; empty when it says nothing or cannot be read. The answer is
   kept until the file's size or time changes, since the library is listed often and captures are large. */
std::map<std::string, std::string> captureMetadata (const juce::File&);

// What one run of the program reads of its captures, the next need not read again. The file may be deleted or damaged
// at any time.

void recallCaptures (const juce::File& cache);
/** Writes the file when something new has been read. */
void rememberCaptures (const juce::File& cache);

} // namespace wrenamp::device
