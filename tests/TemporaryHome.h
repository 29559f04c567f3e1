#pragma once

#include <juce_core/juce_core.h>

#include <cstdlib>

namespace wrenamp
{

/** A new, empty home folder for as long as it lives. */
class TemporaryHome
{
public:
    TemporaryHome()
    {
        folder.createDirectory();
        setenv ("HOME", folder.getFullPathName().toRawUTF8(), 1);
        unsetenv ("XDG_DATA_HOME"); // else the trash would be somebody's own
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

/** The file below the folder with this content, and the folders that lead to it. */
inline juce::File makeFile (const juce::File& folder, const juce::String& path, const juce::String& content = "x")
{
    const juce::File file (juce::File::addTrailingSeparator (folder.getFullPathName()) + path);
    file.create();
    file.replaceWithText (content);
    return file;
}

/** The relative paths of all files below the folder, hidden ones included, in alphabetical order. */
inline juce::String filesBelow (const juce::File& folder)
{
    juce::StringArray paths;
    for (const auto& file : folder.findChildFiles (juce::File::findFiles, true, "*", juce::File::FollowSymlinks::no))
        paths.add (file.getRelativePathFrom (folder));
    paths.sort (false);
    return paths.joinIntoString (", ");
}

} // namespace wrenamp
