#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <optional>
#include <string>

namespace wrenamp::device
{

/** Metadata of a capture file. Texts that the file lacks are empty, and so are all texts of an unreadable file. */
struct CaptureMetadata
{
    std::string model, alias, tone, gear, circuit;
    std::uint64_t size = 0; // of the file, in bytes
    std::string hash;       // of the file's content; empty until captureHash() has computed it
};

/** Returns the metadata of a .nam or .vodo file, and nothing for any other file. The result is cached until the file's
    size or modification time changes, because captures are large and the library is scanned often. */
std::optional<CaptureMetadata> captureMetadata (const juce::File&);

/** Returns the hash of the file's content, or an empty text when the file cannot be read. Cached like the metadata. */
std::string captureHash (const juce::File&);

// The cache is also saved to a file for the next run of the program. A missing or damaged file is ignored.

/** Adds the saved entries to the cache. Does nothing if this run of the program has already loaded the same file. */
void loadCaptureCache (const juce::File& cache);
/** Writes the file if the cache has changed since the last call. */
void saveCaptureCache (const juce::File& cache);

} // namespace wrenamp::device
