#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

namespace wrenamp::platform
{

/** A hidden file or folder that grows beside its place until it is complete and is moved there by its owner. Scans pass
    over it, and what a crash leaves of it is cleared away by the next start. */
class Unfinished
{
public:
    enum class Kind
    {
        File,
        Folder
    };

    /** Makes it, empty, and the folder around it when that is missing. */
    Unfinished (const juce::File& parent, Kind);

    /** Deletes what has not been moved away. */
    ~Unfinished();

    /** False when it could not be made. */
    bool isOpen() const { return isMade; }
    const juce::File& getFile() const { return file; }

private:
    bool lockFolder();

    juce::File file;
    bool isMade = false;
    int lock = -1; // tells other programs that a folder is in use

    JUCE_DECLARE_NON_COPYABLE (Unfinished)
};

/** Whether a file or folder bears the name of one. */
bool isUnfinished (std::string_view fileName);

/** Deletes folders whose program has gone and files that are a day old, anywhere below the folder. Links below it are
    not followed. */
void clearUnfinished (const juce::File& folder);

} // namespace wrenamp::platform
