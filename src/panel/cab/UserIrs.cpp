#include "panel/cab/UserIrs.h"

#include "platform/DataFolders.h"
#include "platform/Platform.h"

#include <algorithm>

namespace wrenamp
{

juce::File UserIrs::fileAt (const juce::String& path) const
{
    return platform::childNamed (tree.file, path);
}

bool UserIrs::isUpToDate() const
{
    // Modification times have a resolution of one second. A folder that changed shortly before it was read may have
    // changed again since, with the same time.
    const auto isSame = [this] (const Folder& folder)
    {
        return folder.file.getLastModificationTime() == folder.changed
               && lastRead - folder.changed > juce::RelativeTime::seconds (2);
    };
    return ! folders.empty() && std::all_of (folders.begin(), folders.end(), isSame);
}

void UserIrs::collect (const device::IrLibrary::Node& folder)
{
    folders.push_back ({ folder.file, folder.file.getLastModificationTime() });
    for (const auto& child : folder.children)
    {
        if (child.isFolder)
            collect (child);
        else
            files.add (child.file);
    }
}

bool UserIrs::rescan()
{
    if (isUpToDate())
        return false;

    const auto before = std::exchange (files, {});
    folders.clear();
    lastRead = juce::Time::getCurrentTime();
    tree = device::IrLibrary::scanIrFolder (platform::irFolder (product));
    collect (tree);
    return files != before;
}

} // namespace wrenamp
