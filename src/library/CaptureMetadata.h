#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <optional>
#include <string>

namespace wrenamp::device
{

/** What a capture file says about itself; empty texts where it says nothing or cannot be read. */
struct CaptureMetadata
{
    std::string model, alias, tone, gear, circuit;
    std::uint64_t size = 0; // of the file
    std::string hash;       // of all that is in it; empty until captureHash was asked for it
};

/** The metadata of a single capture, .nam or .vodo; nothing when the file is none. The answer is kept until the file's
    size or time changes, since the library is listed often and captures are large. */
std::optional<CaptureMetadata> captureMetadata (const juce::File&);

/** Empty when the file cannot be read. It is read once, and for as long as it stays the same never again. */
std::string captureHash (const juce::File&);

// What one run of the program reads of its captures, the next need not read again. The file may be deleted or damaged
// at any time.

void recallCaptures (const juce::File& cache);
/** Writes the file when something new has been read. */
void rememberCaptures (const juce::File& cache);

} // namespace wrenamp::device
