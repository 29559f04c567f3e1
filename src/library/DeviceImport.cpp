#include "library/DeviceImport.h"

#include "library/PackFiles.h"
#include "library/Trim.h"
#include "platform/DataFolders.h"
#include "platform/FileTree.h"
#include "platform/Platform.h"
#include "platform/Unfinished.h"

#include <algorithm>
#include <optional>
#include <vector>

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

/** Copies a device into the library, where it appears only once all of it is on the disk; nothing when that fails. */
std::optional<juce::File> copyDevice (const juce::File& source, const juce::File& devices)
{
    const platform::Unfinished unfinished (devices, platform::Unfinished::Kind::Folder);
    if (! unfinished.isOpen())
        return std::nullopt;

    // A link may lead to anything that its maker has never seen: the player's own files, or the whole disk.
    const auto isWanted = [&source] (const auto& child)
    {
        return child.isDirectory() ? ! child.isSymbolicLink() || platform::liesBelow (child, source)
                                   : platform::isRegularFile (child);
    };
    const auto copy = platform::childNamed (unfinished.getFile(), source.getFileName());
    const auto files = source.isDirectory() ? platform::planFolderCopy (source, copy, isWanted)
                                            : std::vector<platform::FileCopy> { { source, copy } };
    // The disk takes all of them at once far sooner than one by one.
    if (! std::all_of (files.begin(), files.end(), platform::copyWhole)
        || ! std::all_of (files.begin(), files.end(), [] (const auto& file) { return platform::flush (file.target); }))
        return std::nullopt;

    const auto target = platform::uniqueChildFile (devices, source.getFileName());
    return platform::moveWhole (copy, target) ? std::optional (target) : std::nullopt;
}

/** Where the device is now. */
std::optional<juce::File> importDevice (const juce::File& source, const std::string& rigId, const juce::File& devices)
{
    const auto older = rigId.empty() ? juce::Array<juce::File>() : packsWithRigId (devices, rigId);
    if (older.contains (source))
        return source;

    auto target = copyDevice (source, devices);
    if (! target)
        return std::nullopt;

    // One that stays is listed beside the new pack.
    for (const auto& pack : older)
        [[maybe_unused]] const auto moved = platform::moveToTrash (pack);

    // The plain name may have been the older pack's.
    if (const auto plain = platform::childNamed (devices, source.getFileName());
        plain != *target && ! plain.exists() && target->moveFileTo (plain))
        return plain;
    return target;
}

} // namespace

bool isDeviceSource (const juce::File& file)
{
    return isRigPack (file) || isLooseCapture (file);
}

DeviceImport importDevices (const juce::String& productCode, const juce::StringArray& paths)
{
    DeviceImport result;
    const auto devices = DeviceLibrary::devicesFolder (productCode);
    juce::StringArray imported;
    for (const auto& path : paths)
    {
        const juce::File source (path);
        if (! isDeviceSource (source))
            continue;

        const auto rigId = rigIdOf (source);
        if (const auto shipped = shippedName (productCode, rigId))
            result.shipped.addIfNotAlreadyThere (*shipped);
        else if (const auto device = importDevice (source, rigId, devices))
            imported.add (device->getFileName());
    }
    result.imported = ! imported.isEmpty();

    juce::Array<DeviceLibrary::Pack> packs;
    DeviceLibrary::readFolder (devices, false, packs, {}, 0, imported);
    for (const auto& pack : packs)
        if (pack.gearType == GearType::Other)
            result.unlisted.add (pack.file.getFileName());
    return result;
}

} // namespace wrenamp::device
