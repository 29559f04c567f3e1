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
    // `ok` does not matter here: a manifest without a chain still has a rig id.
    return isRigPack (file) ? mossgate::rigplayer::trim (readManifest (packAt (file)).rig.rig_id) : std::string();
}

juce::Array<juce::File> packsWithRigId (const juce::File& folder, const std::string& rigId)
{
    auto packs = platform::childrenOf (folder);
    packs.removeIf ([&] (const auto& file) { return rigIdOf (file) != rigId; });
    return packs;
}

/** Returns the name of the installed pack with this rig id, if the edition includes one. */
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

/** Copies a device into the library and returns the copy, or nothing on failure. An incomplete copy never appears in
    the library. */
std::optional<juce::File> copyDevice (const juce::File& source, const juce::File& devices)
{
    const platform::Unfinished unfinished (devices, platform::Unfinished::Kind::Folder);
    if (! unfinished.isOpen())
        return std::nullopt;

    // Skip links to folders outside the pack. They could lead to the user's private files or to the whole disk.
    const auto isWanted = [&source] (const auto& child)
    {
        return child.isDirectory() ? ! child.isSymbolicLink() || platform::liesBelow (child, source)
                                   : platform::isRegularFile (child);
    };
    const auto copy = platform::childNamed (unfinished.getFile(), source.getFileName());
    const auto files = source.isDirectory() ? platform::planFolderCopy (source, copy, isWanted)
                                            : std::vector<platform::FileCopy> { { source, copy } };
    // Copy all files first and flush them afterwards, which is much faster than flushing each file after its copy.
    if (! std::all_of (files.begin(), files.end(), platform::copyAtomically)
        || ! std::all_of (files.begin(), files.end(), [] (const auto& file) { return platform::flush (file.target); }))
        return std::nullopt;

    const auto target = platform::uniqueChildFile (devices, source.getFileName());
    return platform::moveAcrossDisks (copy, target) ? std::optional (target) : std::nullopt;
}

/** Copies a device into the library, unless it is there already, and moves older packs with the same rig id to the
    trash. Returns the device in the library, or nothing when the copy failed. */
std::optional<juce::File> importDevice (const juce::File& source, const std::string& rigId, const juce::File& devices)
{
    const auto older = rigId.empty() ? juce::Array<juce::File>() : packsWithRigId (devices, rigId);
    if (older.contains (source))
        return source;

    auto target = copyDevice (source, devices);
    if (! target)
        return std::nullopt;

    // A pack that cannot be moved to the trash stays listed beside the new one.
    for (const auto& pack : older)
        [[maybe_unused]] const auto moved = platform::moveToTrash (pack);

    // If the older pack had the same file name, the copy has a number in its name. Remove the number if the name is
    // free now.
    if (const auto unnumbered = platform::childNamed (devices, source.getFileName());
        unnumbered != *target && ! unnumbered.exists() && target->moveFileTo (unnumbered))
        return unnumbered;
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
