#include "library/DeviceLibrary.h"

#include "cabir/DataFolders.h"
#include "cabir/FileTree.h"
#include "library/CaptureMetadata.h"
#include "library/PackFiles.h"
#include "library/Trim.h"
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
    struct Place
    {
        juce::File folder;
        juce::StringArray names; // that lead there
        int depth;               // levels that may follow
        bool isLinked = false;
    };

    bool factory;
    juce::Array<Pack>& found;
    // What lies elsewhere comes last, level by level: a link to the whole disk must not use up the scan.
    std::deque<Place> own, linked;
    FolderScan scan;

    void add (Pack pack, const juce::StringArray& folders)
    {
        pack.factory = factory;
        pack.folders = folders;
        found.add (std::move (pack));
    }

    void readFolder (const Place& place, const std::optional<juce::StringArray>& allowed)
    {
        for (const auto& child : scan.open (place.folder).value_or (juce::Array<juce::File>()))
        {
            if (allowed && ! allowed->contains (child.getFileName()))
                continue;

            if (auto capture = readLooseCapture (child))
            {
                add (std::move (*capture), place.names);
            }
            else if (isRigPack (child))
            {
                if (auto pack = readRigPack (child))
                    add (std::move (*pack), place.names);
            }
            else if (place.depth > 0 && child.isDirectory())
            {
                auto names = place.names;
                names.add (child.getFileName());
                const auto isLinked = place.isLinked || child.isSymbolicLink();
                (isLinked ? linked : own).push_back ({ child, names, place.depth - 1, isLinked });
            }
        }
    }

    void readAll()
    {
        while (! own.empty() || ! linked.empty())
        {
            auto& next = own.empty() ? linked : own;
            const auto place = std::move (next.front());
            next.pop_front();
            readFolder (place, {});
        }
    }
};

/** Whether `pack` takes the place of `other`, which has the same rig id and was found first. */
bool replaces (const Pack& pack, const Pack& other)
{
    if (pack.factory != other.factory)
        return pack.factory;
    if (pack.modified != other.modified)
        return pack.modified > other.modified;
    return pack.name < other.name;
}

juce::Array<Pack> withoutDuplicates (juce::Array<Pack> packs)
{
    juce::Array<Pack> kept;
    std::map<std::string, int> places; // by rig id
    for (auto& pack : packs)
    {
        if (pack.rigId.empty())
        {
            kept.add (std::move (pack));
            continue;
        }

        const auto [place, isNew] = places.try_emplace (pack.rigId, kept.size());
        if (isNew)
            kept.add (std::move (pack));
        else if (auto& other = kept.getReference (place->second); replaces (pack, other))
            other = std::move (pack);
    }
    return kept;
}

} // namespace

juce::File DeviceLibrary::devicesFolder (const juce::String& productCode)
{
    const auto folder = userDataRoot (productCode).getChildFile ("Devices");
    folder.createDirectory();
    return folder;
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

juce::Array<Pack> DeviceLibrary::scan (const juce::String& productCode, Slot slot, bool merge)
{
    const auto cache = platform::cacheFolder (productCode).getChildFile ("captures");
    recallCaptures (cache);

    juce::Array<Pack> packs;
    const auto factory = factoryFolder (productCode);
    readFolder (factory, true, packs, {}, 0, loadFactorySet (factory, productCode));
    readFolder (devicesFolder (productCode), false, packs, {}, maxFolderDepth);
    rememberCaptures (cache);

    packs.removeIf ([] (const auto& pack) { return pack.gearType == GearType::Other; });
    if (merge)
        packs = withoutDuplicates (std::move (packs));
    if (slot != Slot::Any)
    {
        const auto wanted = slot == Slot::Pedal ? GearType::Pedal : GearType::Amp;
        packs.removeIf ([&] (const auto& pack)
                        { return pack.gearType != wanted && pack.gearType != GearType::Unspecified; });
    }

    juce::Array<Pack> sorted;
    for (const auto index : flatOrder (sortedEntries (packs)))
        sorted.add (std::move (packs.getReference (index)));
    return sorted;
}

} // namespace wrenamp::device
