#pragma once

#include <juce_core/juce_core.h>

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

/** What scans and imports of the user's folders share. Links are followed, but to each place only once. */
namespace wrenamp::platform
{

/** How many folders may lie in one another. Nobody sorts as finely, and the system needs ever longer to find the next
   one: an archive of some kilobytes could hold so many that each look at them takes a minute. */
inline constexpr int mostLevels = 32;

/** False for folders and for what only looks like a file, such as a pipe that would block its reader. */
bool isRegularFile (const juce::File&);

/** A file name that came from outside, as text. The framework reads past the end of names that are not valid UTF-8,
   such as old archives hold; these are taken as Western European ones. */
juce::String fileNameFromBytes (const char* name);

/** An archive; null when it is a large one that was cut off. The framework would read all of it in search of the list
   that stands at its end. */
std::unique_ptr<juce::ZipFile> openArchive (const juce::File&);

/** Files and folders directly in a folder, in the order of the file system but links last. Hidden ones are among them,
    unfinished ones are not. */
juce::Array<juce::File> childrenOf (const juce::File& folder);

/** One scan through a user's folders. Links may lead to the same place in many ways, or out to the whole disk. */
class FolderScan
{
public:
    /** What lies in the folder; nothing when the scan has been there already or has seen enough. */
    std::optional<juce::Array<juce::File>> open (const juce::File& folder);

private:
    static constexpr int maxFiles = 50000; // ten times a large collection, and looked through in a second

    std::set<std::string> opened; // real paths
    int numSeen = 0;
};

/** Whether it is somewhere in the folder once all links have been followed. */
bool liesBelow (const juce::File&, const juce::File& folder);

/** A child of the folder that does not exist yet: the name itself, or else with " 2", " 3", ... before its extension.
 */
juce::File uniqueChildFile (const juce::File& folder, const juce::String& name);

/** The same for many files of one name: goes on behind the last number that was given, at first 0. */
juce::File uniqueChildFile (const juce::File& folder, const juce::String& name, int& lastNumber);

struct FileCopy
{
    juce::File source;
    juce::File target;
};

/** The files to copy so that `target` becomes like `folder`: those that `wanted` accepts, in folders that it accepts.
   The list is complete before anything is written, since the target may lie inside the source. */
std::vector<FileCopy> planFolderCopy (const juce::File& folder,
                                      const juce::File& target,
                                      const std::function<bool (const juce::File&)>& wanted);

/** Copies a file and makes the folder for it. A file is at `target` only once it is complete. */
[[nodiscard]] bool copyWhole (const FileCopy&);

/** Returns once the file's content would survive a power cut. */
[[nodiscard]] bool flush (const juce::File&);

} // namespace wrenamp::platform
