#pragma once

#include "platform/Platform.h"

#include <juce_data_structures/juce_data_structures.h>

#include <optional>
#include <string_view>

/** The small files that the program writes for itself. What a crash, a full disk or a stranger has made of them must
   not keep it from starting, and must not be lost when it writes them again. */
namespace wrenamp::platform
{

/** Whether the framework's parser can take an XML text from outside: it calls itself for each level, and follows
    entities in circles. */
[[nodiscard]] bool isXmlHarmless (std::string_view text);

/** The text of a file; none when it cannot be read. A pipe would block its reader, and gigabytes fill the memory. */
std::optional<juce::String> readText (const juce::File& file);

/** Replaces a file, once the new one lies whole on the disk. The old one stays when that fails. */
[[nodiscard]] bool replaceText (const juce::File& file, const juce::String& text);

/** Keeps a copy of a damaged file beside it, before the program replaces it. What cannot be copied makes way itself. */
void setAside (const juce::File& file);

/** The copies that were made since the last call, for a word to the player. Any thread. */
juce::Array<juce::File> takeNewCopies();

/** A file of settings that survives damage: each value that can still be read is kept. Changes are saved after a
   moment, again later when that fails, and at the end. */
class SafePropertiesFile final : public juce::PropertySet, private juce::Timer
{
public:
    /** Other copies of the program that write the file hold the lock meanwhile. One that keeps it is not waited for
        longer than two seconds. */
    explicit SafePropertiesFile (const juce::File&, juce::InterProcessLock* = nullptr);
    ~SafePropertiesFile() override;

    /** Stores what this copy has changed since the last time. With the last word, also what it had stored before and
        another one has replaced: so the copy that the player closes last counts. */
    bool saveIfNeeded (bool hasLastWord = false);
    bool needsToBeSaved() const;

    /** Takes over what other copies of the program have written, with the same care. */
    void reload();

    /** What has changed so far was the program's own doing: whatever another copy has stored instead counts more. */
    void disown();

    /** For a value that turned out damaged. */
    void setAsideAndRemove (const juce::String& key);

private:
    void propertyChanged() override;
    void timerCallback() override;
    bool save (int lockTimeoutMs);
    bool write();

    const juce::File file;
    juce::InterProcessLock* const processLock;
    bool changed = false;
    juce::StringPairArray known; // the values as this copy has last read or written them
    juce::StringArray unsaved;   // the names of those that it has changed since, even if it has changed them back
    juce::StringArray own;       // and of those that it had changed before
    std::optional<FileStamp> lastSeen;
    bool isShared = false;
    int msBetweenSaves = 3000; // more when they take long
};

} // namespace wrenamp::platform
