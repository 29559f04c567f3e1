#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <string_view>

/** The small files that the program writes for itself. What a crash, a full disk or a stranger has made of them must
   not keep it from starting, and must not be lost when it writes them again. */
namespace wrenamp::platform
{

/** Whether the framework's parser can take an XML text from outside: it calls itself for each level, and follows
    entities in circles. */
[[nodiscard]] bool isXmlHarmless (std::string_view text);

/** Keeps a copy of a damaged file beside it, before the program replaces it. */
void setAside (const juce::File& file);

/** The copies that were made since the last call, for a word to the player. Any thread. */
juce::Array<juce::File> takeNewCopies();

/** Settings that survive a damaged file: each value that can still be read is kept. */
class SafePropertiesFile final : public juce::PropertiesFile
{
public:
    SafePropertiesFile (const juce::File&, const Options&);

    /** Reads what other copies of the program have written, with the same care. */
    void reload();

    /** For a value that turned out damaged. */
    void setAsideAndRemove (const juce::String& key);

private:
    void removeHarmfulValues();
};

} // namespace wrenamp::platform
