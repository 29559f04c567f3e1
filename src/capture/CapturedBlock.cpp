#include "capture/CapturedBlock.h"

#include "capture/GainFromDb.h"
#include "library/LoadModelFile.h"
#include "platform/Platform.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <mutex>

namespace wrenamp::core
{

namespace
{

using mossgate::rigplayer::prepareCaptureModel;
using mossgate::rigplayer::RigPlayer;

std::vector<std::byte> readCapture (const CapturedBlock::Pack& pack, const std::string& fileName)
{
    const auto block = loadModelFile (pack, platform::textOf (fileName));
    const auto* bytes = static_cast<const std::byte*> (block.getData());
    return { bytes, bytes + block.getSize() };
}

/** Returns a text that changes whenever the manifest or a capture file of the pack changes. Empty for a pack without a
    hash of its manifest. */
juce::String fingerprintOf (const CapturedBlock::Pack& pack)
{
    if (! pack.loose && pack.hash.empty())
        return {};

    juce::StringArray lines { pack.file.getFullPathName(), platform::textOf (pack.hash) };
    const auto add = [&lines] (const juce::File& file)
    {
        const auto stamp = platform::stampOf (file).value_or (platform::FileStamp());
        lines.add (juce::String (stamp.size) + " " + juce::String (stamp.modified));
    };

    if (pack.loose || pack.zipped)
        add (pack.file);
    else
        for (const auto& link : pack.rig.chain)
            for (const auto& capture : link.entry.files)
                add (platform::childNamed (pack.file, platform::textOf (capture.file)));
    return lines.joinIntoString ("\n");
}

} // namespace

void CapturedBlock::selectAgain (int newIndex)
{
    const std::lock_guard hold (rig.getLock());
    const auto isSame = missingDeviceId.isEmpty() && juce::isPositiveAndBelow (newIndex, devices.size())
                        && fingerprint.isNotEmpty() && fingerprintOf (devices.getReference (newIndex)) == fingerprint;
    if (! isSame)
        return select (newIndex);

    index = newIndex;
    pickDevice();
}

void CapturedBlock::select (int newIndex, const juce::String& missingDevice)
{
    const std::lock_guard hold (rig.getLock());
    index = newIndex;
    missingDeviceId = missingDevice;
    playing = -1;
    pack.reset();
    fingerprint.clear();
    ++selections;

    // Mute the output while the device is missing and until the first capture of the next device has been loaded.
    // Otherwise the dry guitar would be audible.
    if (missingDeviceId.isNotEmpty())
        rig.muted = true;

    if (const auto* device = pickDevice())
        rig.select (*device, [source = pack] (const std::string& file) { return readCapture (*source, file); });
    else
        rig.clear();

    // Reset the gains only after the rig player has changed devices: until then the previous device plays with them.
    for (auto& gain : sideOutputGains)
        gain.store (1.0f, std::memory_order_relaxed);

    if (! rig.isActive() && missingDeviceId.isEmpty())
        rig.muted = false;
    if (rig.isActive())
        fingerprint = fingerprintOf (*pack);

    fits.planFits (pack);

    const auto controls = rig.selectedControls();
    audibleTone = std::any_of (controls.begin(), controls.end(), mossgate::rigplayer::shapesTone);
}

/** Makes the pack at the index current and returns its captured device, or nullptr when there is none. */
const device::DeviceLibrary::Device* CapturedBlock::pickDevice()
{
    if (missingDeviceId.isNotEmpty() || devices.isEmpty())
        return nullptr;

    playing = juce::isPositiveAndBelow (index, devices.size()) ? index : 0;
    pack = std::make_shared<const Pack> (devices.getReference (playing));
    return device::findCaptured (pack->rig.chain);
}

juce::String CapturedBlock::deviceName() const
{
    return pack == nullptr ? juce::String() : platform::textOf (pack->nameOrAlias());
}

SelectorList CapturedBlock::selectorChoices() const
{
    const std::lock_guard hold (rig.getLock());
    SelectorList list;
    if (! rig.isActive())
        return list;

    for (const auto& control : rig.getDevice().entry.controls)
        if (control.role != device::ControlRole::Gain && control.values.size() > 1)
        {
            SelectorChoice choice;
            choice.name = platform::textOf (control.name);
            for (const auto& value : control.values)
                choice.options.add (platform::textOf (value));

            const auto chosen = device::valueFor (rig.getChoices(), control.name);
            const auto option = choice.options.indexOf (platform::textOf (chosen));
            choice.current = std::max (0, option);
            choice.isCaptured = option >= 0;
            list.add (std::move (choice));
        }
    return list;
}

void CapturedBlock::reapplyRigEntries()
{
    rig.applyDefaults();
}

void CapturedBlock::applyEntryLevels()
{
    const std::lock_guard hold (rig.getLock());
    if (! rig.isActive())
        return;

    const auto& files = rig.getDevice().entry.files;
    for (int side = 0; side < 2; ++side)
    {
        // Until the new capture has been loaded, the side keeps the gain of the one that still plays.
        if (const auto file = rig.getLoadedFile (side); file >= 0)
            sideOutputGains[static_cast<size_t> (side)] =
                mossgate::gainFromDb (files[static_cast<size_t> (file)].output_db);
    }
}

void CapturedBlock::pump (juce::ThreadPool* pool)
{
    const std::lock_guard hold (rig.getLock());
    rig.activatePending();
    applyEntryLevels();

    if (pool == nullptr)
    {
        while (auto job = rig.nextLoad())
            installPreparedModel (prepareCaptureModel (std::move (*job)));
        return;
    }

    auto job = rig.nextLoad();
    if (! job)
        return;

    fits.interrupt();
    loads.start (
        *pool,
        [job = std::move (*job)]() mutable { return prepareCaptureModel (std::move (job)); },
        [this] (RigPlayer::Loaded loaded) { installPreparedModel (std::move (loaded)); });
}

void CapturedBlock::installPreparedModel (RigPlayer::Loaded loaded)
{
    {
        const std::lock_guard hold (rig.getLock());
        if (! rig.install (std::move (loaded)))
            return;

        rig.muted = false;
        applyEntryLevels();
    }

    // Call this without holding the lock: the callback may take other locks, which another thread may hold while it
    // waits for this one.
    if (onModelInstalled != nullptr)
        onModelInstalled();
}

void CapturedBlock::serveFit (juce::ThreadPool* pool)
{
    if (! loads.isBusy())
        fits.serveFit (pool);
}

} // namespace wrenamp::core
