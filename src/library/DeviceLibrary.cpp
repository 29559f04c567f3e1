#include "library/DeviceLibrary.h"

#include "library/CaptureMetadata.h"
#include "library/PackFiles.h"
#include "library/Trim.h"
#include "platform/DataFolders.h"
#include "platform/FileTree.h"
#include "platform/Platform.h"

#include <algorithm>
#include <deque>
#include <optional>

namespace wrenamp::device
{

namespace
{

using Pack = DeviceLibrary::Pack;
using mossgate::rigplayer::trim;

constexpr int maxFolderDepth = 8;

juce::File captureCache (const juce::String& productCode)
{
    return platform::cacheFolder (productCode).getChildFile ("captures");
}

std::optional<Pack> readRigPack (const juce::File& file)
{
    auto pack = packAt (file);
    auto manifest = readManifest (pack);
    if (! manifest.ok || manifest.rig.chain.empty())
        return std::nullopt;

    pack.rig = std::move (manifest.rig);
    pack.alias = trim (pack.rig.name);
    pack.name = trim (file.getFileName().upToFirstOccurrenceOf (".", false, false).toStdString());
    if (pack.name.empty())
        pack.name = pack.alias;
    pack.rigId = trim (pack.rig.rig_id);
    pack.familyId = trim (pack.rig.family_id);
    pack.modified = file.getLastModificationTime().toMilliseconds();
    pack.hash = std::move (manifest.hash);

    const auto& chain = pack.rig.chain;
    const auto device =
        std::find_if (chain.begin(), chain.end(), [] (const auto& d) { return d.kind != DeviceKind::Other; });
    if (device != chain.end())
    {
        pack.toneType = toneTypeFromString (device->tone_type);
        pack.gearType = gearTypeFromString (device->slot);
    }
    return pack;
}

std::optional<Pack> readLooseCapture (const juce::File& file)
{
    auto metadata = captureMetadata (file);
    if (! metadata)
        return std::nullopt;

    Pack pack;
    pack.file = file;
    pack.loose = true;
    pack.toneType = toneTypeFromString (metadata->tone);
    pack.gearType = gearTypeFromString (metadata->gear);
    pack.name = std::move (metadata->model);
    if (pack.name.empty())
        pack.name = file.getFileNameWithoutExtension().toStdString();
    pack.alias = std::move (metadata->alias);
    pack.size = metadata->size;

    auto& device = pack.rig.chain.emplace_back();
    device.kind = DeviceKind::Nam;
    device.tone_type = std::move (metadata->tone);
    device.circuit = std::move (metadata->circuit);
    device.entry.name = pack.nameOrAlias();
    device.entry.files.emplace_back().file = file.getFileName().toStdString();
    pack.rig.name = pack.nameOrAlias();
    return pack;
}

struct FolderReader
{
    struct PendingFolder
    {
        juce::File folder;
        juce::StringArray path; // below the Devices folder
        int depth;              // levels of sub-folders still to be read
        bool isLinked = false;
    };

    bool factory;
    juce::Array<Pack>& found;
    // Folders behind symbolic links are read last. A link to the root of the disk can lead to more files than one scan
    // may read, and the user's own folders must not be missing then.
    std::deque<PendingFolder> own, linked;
    platform::FolderScan scan;

    void add (Pack&& pack, const juce::StringArray& folders)
    {
        pack.factory = factory;
        pack.folders = folders;
        found.add (std::move (pack));
    }

    void readFolder (const PendingFolder& pending, const std::optional<juce::StringArray>& allowed)
    {
        for (const auto& child : scan.open (pending.folder).value_or (juce::Array<juce::File>()))
        {
            if (allowed && ! allowed->contains (child.getFileName()))
                continue;

            if (auto capture = readLooseCapture (child))
            {
                add (std::move (*capture), pending.path);
            }
            else if (isRigPack (child))
            {
                if (auto pack = readRigPack (child))
                    add (std::move (*pack), pending.path);
            }
            else if (pending.depth > 0 && child.isDirectory())
            {
                auto path = pending.path;
                path.add (child.getFileName());
                const auto isLinked = pending.isLinked || child.isSymbolicLink();
                (isLinked ? linked : own).push_back ({ child, path, pending.depth - 1, isLinked });
            }
        }
    }

    void readAll()
    {
        while (! own.empty() || ! linked.empty())
        {
            auto& next = own.empty() ? linked : own;
            const auto pending = std::move (next.front());
            next.pop_front();
            readFolder (pending, {});
        }
    }
};

/** Returns whether `pack` replaces `other`, which has the same rig id and was found first. */
bool replaces (const Pack& pack, const Pack& other)
{
    if (pack.factory != other.factory)
        return pack.factory;
    if (pack.modified != other.modified)
        return pack.modified > other.modified;
    return pack.name < other.name;
}

/** Keeps one pack for each rig id, at the position of the first one. The others get the gear type `Other`, which is
    never listed. */
void mergeDuplicates (juce::Array<Pack>& packs)
{
    std::map<std::string, Pack*> first; // by rig id
    for (auto& pack : packs)
    {
        if (pack.rigId.empty() || pack.gearType == GearType::Other)
            continue;
        const auto [existing, isNew] = first.try_emplace (pack.rigId, &pack);
        if (isNew)
            continue;
        if (replaces (pack, *existing->second))
            std::swap (pack, *existing->second);
        pack.gearType = GearType::Other;
    }
}

bool fits (GearType gear, DeviceLibrary::Slot slot)
{
    switch (gear)
    {
    case GearType::Pedal:
        return slot != DeviceLibrary::Slot::Amp;
    case GearType::Amp:
        return slot != DeviceLibrary::Slot::Pedal;
    case GearType::Unspecified:
        return true;
    case GearType::Other:
        break;
    }
    return false;
}

} // namespace

std::string DeviceLibrary::Pack::identity() const
{
    if (! rigId.empty())
        return rigId;
    return loose ? captureHash (file) : hash;
}

bool DeviceLibrary::Pack::hasIdentity (std::string_view text) const
{
    std::string ending ("-"); // the hash of a capture ends with "-" and the size of the file
    ending += std::to_string (size);
    const auto mayBeThisFile = text.ends_with (ending);
    return (! loose || mayBeThisFile) && identity() == text;
}

juce::File DeviceLibrary::devicesFolder (const juce::String& productCode)
{
    return platform::userFolder (productCode, "Devices");
}

void DeviceLibrary::readFolder (const juce::File& folder,
                                bool factory,
                                juce::Array<Pack>& found,
                                const juce::StringArray& folders,
                                int depth,
                                const std::optional<juce::StringArray>& allowed)
{
    FolderReader reader { factory, found, {}, {}, {} };
    reader.readFolder ({ folder, folders, depth }, allowed);
    reader.readAll();
}

void DeviceLibrary::saveCache (const juce::String& productCode)
{
    saveCaptureCache (captureCache (productCode));
}

juce::Array<Pack> DeviceLibrary::scan (const juce::String& productCode, Slot slot, bool merge)
{
    loadCaptureCache (captureCache (productCode));

    juce::Array<Pack> packs;
    packs.ensureStorageAllocated (5000); // growing a large array would move all of it
    const auto factory = platform::factoryFolder (productCode);
    readFolder (factory, true, packs, {}, 0, platform::loadFactorySet (factory, productCode));
    readFolder (devicesFolder (productCode), false, packs, {}, maxFolderDepth);
    saveCache (productCode);

    if (merge)
        mergeDuplicates (packs);
    // juce::Array::removeIf would move all following entries for each removed one.
    const auto* listed =
        std::remove_if (packs.begin(), packs.end(), [&] (const auto& pack) { return ! fits (pack.gearType, slot); });
    packs.removeLast (static_cast<int> (packs.end() - listed));

    // Sort in place, because a second array would double the memory that is touched at start-up.
    const auto order = flatOrder (sortedEntries (packs));
    for (int i = 0; i < order.size(); ++i)
    {
        auto from = order[i];
        while (from < i) // the entry was moved to position order[from] when position `from` was filled
            from = order[from];
        packs.swap (i, from);
    }
    return packs;
}

} // namespace wrenamp::device
