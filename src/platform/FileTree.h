#pragma once

#include <juce_core/juce_core.h>

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

/** Functions for scanning and importing the user's folders. Symbolic links are followed, but each folder is visited
    only once. */
namespace wrenamp::platform
{

/** Maximum nesting depth of folders. Access becomes slower with each level: a malicious archive of a few kilobytes
    could create a tree that takes a minute to scan. */
inline constexpr int maxFolderLevels = 32;

/** Returns false for folders and for special files, such as a named pipe that would block the reader. */
bool isRegularFile (const juce::File&);

/** Converts a file name from a disk or an archive. Names that are not valid UTF-8, as in old archives, are read as
    Windows-1252, because JUCE would read past their end. */
juce::String fileNameFromBytes (const char* name);

/** Opens a zip archive. Returns nullptr for a large file without a valid directory at its end, such as an incomplete
    download: JUCE would read all of it into memory. */
std::unique_ptr<juce::ZipFile> openArchive (const juce::File&);

/** Returns the files and folders directly in a folder, including hidden ones but not those that are still being written
    (see Unfinished). Symbolic links come last, so that a scan opens a folder before a link to it. */
juce::Array<juce::File> childrenOf (const juce::File& folder);

/** Keeps track of one scan of a folder tree. Symbolic links can form loops or lead to the whole disk, so each folder is
    opened only once and the number of files is limited. */
class FolderScan
{
public:
    /** Returns the content of a folder, or nothing when it was opened before or the scan has reached its limit. */
    std::optional<juce::Array<juce::File>> open (const juce::File& folder);

private:
    static constexpr int maxFiles = 50000; // ten times a large collection; scanned in about a second

    std::set<std::string> opened; // real paths
    int numSeen = 0;
};

/** Returns true when the file is inside the folder, at any depth, after resolving all symbolic links. */
bool liesBelow (const juce::File&, const juce::File& folder);

/** Returns a new file in the folder. If the name is taken, inserts " 2", " 3", ... before the extension. */
juce::File uniqueChildFile (const juce::File& folder, const juce::String& name);

/** The same for many files with one name: starts after `lastNumber` and updates it. Pass 0 for the first file. */
juce::File uniqueChildFile (const juce::File& folder, const juce::String& name, int& lastNumber);

struct FileCopy
{
    juce::File source;
    juce::File target;
};

/** Lists the files to copy from `folder` to `target`. `wanted` decides about each file and subfolder. Nothing is copied
    before the list is complete, because the target may lie inside the source. */
std::vector<FileCopy> planFolderCopy (const juce::File& folder,
                                      const juce::File& target,
                                      const std::function<bool (const juce::File&)>& wanted);

/** Copies a file and creates its folder if necessary. `target` exists only when the copy is complete. */
[[nodiscard]] bool copyAtomically (const FileCopy&);

/** Writes the file's cached data to the disk, so that it survives a power failure. */
[[nodiscard]] bool flush (const juce::File&);

} // namespace wrenamp::platform
