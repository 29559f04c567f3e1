#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

namespace wrenamp::platform
{

/** A hidden temporary file or folder in which new content is written. The owner moves the content to its final place
    when it is complete. Scans ignore it, and after a crash the next start of the program deletes it. */
class Unfinished
{
public:
    enum class Kind
    {
        File,
        Folder
    };

    /** Creates an empty file or folder in `parent`, which is created if necessary. */
    Unfinished (const juce::File& parent, Kind);

    /** Deletes everything that has not been moved. */
    ~Unfinished();

    /** Returns false when the file or folder could not be created. */
    bool isOpen() const { return isCreated; }
    const juce::File& getFile() const { return file; }

private:
    bool lockFolder();

    juce::File file;
    bool isCreated = false;
    int lock = -1; // keeps other instances from deleting the folder

    JUCE_DECLARE_NON_COPYABLE (Unfinished)
};

/** Returns true when this is the name of an unfinished file or folder. */
bool isUnfinished (std::string_view fileName);

/** Deletes unfinished content that was left behind in the folder and its subfolders: folders that no instance has
    locked, and files older than a day. Does not follow symbolic links. */
void clearUnfinished (const juce::File& folder);

} // namespace wrenamp::platform
