#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <string>
#include <string_view>

/** Functions for the program's own small files, such as settings. A damaged file must not prevent the program from
    starting, and its content must not be lost when the program replaces it. */
namespace wrenamp::platform
{

/** Returns false for XML that could crash or block JUCE's parser, for example by deep nesting or circular entities. */
[[nodiscard]] bool isXmlHarmless (std::string_view text);

/** Returns the content of a file, or nothing when it cannot be read, is not a regular file or is larger than 256 MB. */
std::optional<std::string> readBytes (const juce::File& file);
std::optional<juce::String> readText (const juce::File& file);

/** Replaces a file atomically. If writing fails, the old file stays unchanged. If it is a symbolic link, its target
    is replaced; the link itself is replaced only when that fails. */
[[nodiscard]] bool replaceText (const juce::File& file, const juce::String& text);

/** Makes a copy of a damaged file in the same folder, before the program replaces the file. If the copy fails, the file
    itself is renamed. */
void backUpDamagedFile (const juce::File& file);

/** Returns the copies that backUpDamagedFile() has made since the last call of this function. Thread-safe. */
juce::Array<juce::File> takeNewBackups();

} // namespace wrenamp::platform
