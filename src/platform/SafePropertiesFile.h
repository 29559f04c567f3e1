#pragma once

#include "platform/Platform.h"

#include <juce_data_structures/juce_data_structures.h>

#include <optional>

namespace wrenamp::platform
{

/** A settings file that several instances of the program can use at the same time. If it is damaged, all values that
    can still be read are kept. Changes are saved automatically after a few seconds and by the destructor. */
class SafePropertiesFile final : public juce::PropertySet, private juce::Timer
{
public:
    /** An instance holds the lock while it writes the file. If another one does not release it within two seconds,
        saveIfNeeded() writes without it. */
    explicit SafePropertiesFile (const juce::File&, juce::InterProcessLock* = nullptr);
    ~SafePropertiesFile() override;

    /** Writes the values that this instance has changed since the last save. With `overridesOthers`, also writes all
        values that it has changed earlier, even if another instance has replaced them. Set it when the user closes the
        program, so that the instance that is closed last wins. Returns false when writing fails. */
    bool saveIfNeeded (bool overridesOthers = false);
    bool needsToBeSaved() const;

    /** Reads the file again, to get the changes of other instances. Changes that have not been saved are lost. */
    void reload();

    /** Marks all changes so far as made by the program and not by the user. Values that another instance has saved take
        precedence over them. */
    void treatChangesAsDefaults();

private:
    enum class IfLocked
    {
        writeAnyway,
        tryLater
    };

    void propertyChanged() override;
    void timerCallback() override;
    void saveSoon();
    bool save (int lockTimeoutMs, IfLocked);
    bool write();
    /** Returns true once another instance has written the file. */
    bool hasOtherWriters();

    const juce::File file;
    juce::InterProcessLock* const processLock;
    bool needsWriting = false; // also without changed values, for example to repair a damaged file
    int msBetweenSaves = 3000; // longer when saving is slow

    // To merge the values with those of other instances:
    juce::StringArray changedNames;             // of all values that this instance has changed
    juce::StringArray unsavedNames;             // of those that it has changed since the last save
    juce::StringPairArray lastValues { false }; // before the latest change, with case-sensitive names
    std::optional<FileStamp> lastSeen;          // of the file at the last read or save
    bool isShared = false;                      // see hasOtherWriters()
};

} // namespace wrenamp::platform
