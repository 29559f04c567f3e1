#pragma once

#include <juce_core/juce_core.h>

#include <cstdlib>
#include <utility>
#include <vector>

namespace wrenamp
{

/** Replaces the user's home folder by a new, empty folder. The destructor deletes that folder and restores the previous
    home folder. Declare this object before all objects that use the folder, so that it is destroyed last. */
class TemporaryHome
{
public:
    TemporaryHome()
    {
        folder.createDirectory();
        setenv ("HOME", folder.getFullPathName().toRawUTF8(), 1);
        // These variables would still point into the previous home folder.
        for (const auto* variable : { "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR" })
            unsetenv (variable);
    }

    ~TemporaryHome()
    {
        setenv ("HOME", previous.toRawUTF8(), 1);
        folder.deleteRecursively();
    }

    const juce::File folder { juce::File::getSpecialLocation (juce::File::tempDirectory)
                                  .getChildFile ("wrenamp-home-" + juce::Uuid().toString()) };

private:
    const juce::String previous { juce::SystemStats::getEnvironmentVariable ("HOME", {}) };

    JUCE_DECLARE_NON_COPYABLE (TemporaryHome)
};

/** Writes a text file and returns it. `path` is relative to `folder`. Missing folders are created. */
inline juce::File makeFile (const juce::File& folder, const juce::String& path, const juce::String& content = "x")
{
    const juce::File file (juce::File::addTrailingSeparator (folder.getFullPathName()) + path);
    file.create();
    file.replaceWithText (content);
    return file;
}

/** Writes a ZIP archive and returns it. `path` is relative to `folder`. Each entry is a pair of name and content. */
inline juce::File makeZip (const juce::File& folder,
                           const juce::String& path,
                           const std::vector<std::pair<juce::String, juce::String>>& entries)
{
    juce::ZipFile::Builder builder;
    for (const auto& [name, content] : entries)
        builder.addEntry (
            new juce::MemoryInputStream (content.toRawUTF8(), content.getNumBytesAsUTF8(), true), 9, name, {});

    const auto file = makeFile (folder, path, {});
    juce::FileOutputStream output (file);
    builder.writeToStream (output, nullptr);
    return file;
}

/** Returns the relative paths of all files below `folder` as one text, in alphabetical order. Includes hidden files. */
inline juce::String filesBelow (const juce::File& folder)
{
    juce::StringArray paths;
    for (const auto& file : folder.findChildFiles (juce::File::findFiles, true, "*", juce::File::FollowSymlinks::no))
        paths.add (file.getRelativePathFrom (folder));
    paths.sort (false);
    return paths.joinIntoString (", ");
}

} // namespace wrenamp
