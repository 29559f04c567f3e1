#include "library/DeviceImport.h"

#include "library/PackFiles.h"
#include "library/Trim.h"
#include "platform/DataFolders.h"
#include "platform/FileTree.h"
#include "platform/Platform.h"

#include <algorithm>
#include <optional>

namespace wrenamp::device
{

namespace
{

std::string rigIdOf (const juce::File& file)
{
    // A pack that cannot be played still has its identity.
    return isRigPack (file) ? mossgate::rigplayer::trim (readManifest (packAt (file)).rig.rig_id) : std::string();
}

juce::Array<juce::File> packsWithRigId (const juce::File& folder, const std::string& rigId)
{
    auto packs = platform::childrenOf (folder);
    packs.removeIf ([&] (const auto& file) { return rigIdOf (file) != rigId; });
    return packs;
}

/** The name of the installed pack with this rig id, if the edition has one. */
std::optional<juce::String> shippedName (const juce::String& productCode, const std::string& rigId)
{
    if (rigId.empty())
        return std::nullopt;

    const auto factory = platform::factoryFolder (productCode);
    const auto set = platform::loadFactorySet (factory, productCode);
    for (const auto& pack : packsWithRigId (factory, rigId))
        if (set.contains (pack.getFileName()))
            return pack.getFileName().upToFirstOccurrenceOf (".", false, false);
    return std::nullopt;
}

[[nodiscard]] bool copyDevice (const juce::File& source, const juce::File& target)
{
    if (! source.isDirectory())
        return platform::copyWhole ({ source, target });

    const auto files = platform::planFolderCopy (
        source, target, [] (const auto& child) { return child.isDirectory() || platform::isRegularFile (child); });
    if (std::all_of (files.begin(), files.end(), platform::copyWhole))
        return true;
    target.deleteRecursively(); // half a pack would be listed as a whole one
    return false;
}

[[nodiscard]] bool importDevice (const juce::File& source, const std::string& rigId, const juce::File& devices)
{
    const auto older = rigId.empty() ? juce::Array<juce::File>() : packsWithRigId (devices, rigId);
    if (older.contains (source))
        return true;

    const auto target = platform::uniqueChildFile (devices, source.getFileName());
    if (! copyDevice (source, target))
        return false;

    // One that stays is listed beside the new pack.
    for (const auto& pack : older)
        [[maybe_unused]] const auto moved = platform::moveToTrash (pack);

    // The plain name may have been the older pack's.
    if (const auto plain = platform::childNamed (devices, source.getFileName()); plain != target && ! plain.exists())
        target.moveFileTo (plain);
    return true;
}

} // namespace

bool isDeviceSource (const juce::File& file)
{
    return isRigPack (file) || isLooseCapture (file);
}

DeviceImport importDevices (const juce::String& productCode, const juce::StringArray& paths)
{
    DeviceImport result;
    for (const auto& path : paths)
    {
        const juce::File source (path);
        if (! isDeviceSource (source))
            continue;

        const auto rigId = rigIdOf (source);
        if (const auto shipped = shippedName (productCode, rigId))
            result.shipped.addIfNotAlreadyThere (*shipped);
        else if (importDevice (source, rigId, DeviceLibrary::devicesFolder (productCode)))
            result.imported = true;
    }
    return result;
}

} // namespace wrenamp::device
