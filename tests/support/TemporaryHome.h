#pragma once

#include <juce_core/juce_core.h>

#include <cstdlib>
#include <utility>
#include <vector>

namespace wrenamp
{

/** Makes a new empty folder the user's home folder. The destructor deletes it and restores the previous one. Declare
    this object before all objects that use the folder, so that it is destroyed last. */
class TemporaryHome
{
public:
    TemporaryHome()
    {
        folder.createDirectory();
        setenv ("HOME", folder.getFullPathName().toRawUTF8(), 1);
        // These variables would still point to folders of the account that runs the tests.
        for (const auto* place : { "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR" })
            unsetenv (place);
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

/** Writes a file below `folder` and returns it. Missing folders of the path are created. */
inline juce::File makeFile (const juce::File& folder, const juce::String& path, const juce::String& content = "x")
{
    const juce::File file (juce::File::addTrailingSeparator (folder.getFullPathName()) + path);
    file.create();
    file.replaceWithText (content);
    return file;
}

/** Writes a ZIP archive below `folder` and returns it. Each entry has a name and a content. */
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
