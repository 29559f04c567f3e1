#include "capture/CapturedBlock.h"

#include "capture/CaptureFit.h"
#include "library/LoadModelFile.h"

#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_events/juce_events.h>

#include <algorithm>
#include <cmath>
#include <mutex>

namespace wrenamp::core
{

namespace
{

using mossgate::nam::NamStage;
using mossgate::rigplayer::RigPlayer;

std::vector<std::byte> readCapture (const CapturedBlock::Pack& pack, const std::string& fileName)
{
    const auto block = loadModelFile (pack, juce::String::fromUTF8 (fileName.c_str()));
    const auto* bytes = static_cast<const std::byte*> (block.getData());
    return { bytes, bytes + block.getSize() };
}

/** The worker's half of a load. A capture that cannot be read or played comes back without a model. */
RigPlayer::Loaded prepareCaptureModel (RigPlayer::LoadJob job)
{
    RigPlayer::Loaded loaded { std::move (job), nullptr };
    auto& capture = loaded.job;
    try
    {
        if (capture.bytes == nullptr && capture.loader != nullptr)
            if (auto bytes = capture.loader (capture.name); ! bytes.empty())
                capture.bytes = std::make_shared<const std::vector<std::byte>> (std::move (bytes));
    }
    catch (const std::exception&)
    {
        return loaded;
    }

    if (capture.bytes != nullptr)
        loaded.model = NamStage::prepareModel (
            capture.bytes, capture.sampleRate, capture.blockSize, 0.0f, capture.numChannels, NamStage::Warm::Light);
    return loaded;
}

} // namespace

CapturedBlock::~CapturedBlock()
{
    if (runningFit != nullptr)
        *runningFit = true;
}

void CapturedBlock::select (int newIndex)
{
    const std::lock_guard hold (rig.getLock());
    index = newIndex;
    pack.reset();
    name.clear();
    applied = {};
    for (auto& gain : siteGains)
        gain.store (1.0f, std::memory_order_relaxed);

    // The bare guitar must not burst through between a missing device and the first capture of the next one.
    if (missingDeviceId.isNotEmpty())
        rig.muted = true;

    if (const auto* device = pickDevice())
        rig.select (*device, [source = pack] (const std::string& file) { return readCapture (*source, file); });
    else
        rig.clear();

    if (! rig.isActive() && missingDeviceId.isEmpty())
        rig.muted = false;

    planFits();

    const auto controls = rig.selectedControls();
    audibleTone = std::any_of (controls.begin(), controls.end(), mossgate::rigplayer::changesSound);
}

/** Takes the pack at the index over and returns its first captured device, null when there is none. */
const device::DeviceLibrary::Device* CapturedBlock::pickDevice()
{
    if (missingDeviceId.isNotEmpty() || devices.isEmpty())
        return nullptr;

    const auto chosen = juce::isPositiveAndBelow (index, devices.size()) ? index : 0;
    pack = std::make_shared<const Pack> (devices.getReference (chosen));
    name = juce::String::fromUTF8 (pack->nameOrAlias().c_str());

    const auto& chain = pack->rig.chain;
    const auto captured = std::find_if (
        chain.begin(), chain.end(), [] (const auto& link) { return link.kind == device::DeviceKind::Nam; });
    return captured != chain.end() ? &*captured : nullptr;
}

void CapturedBlock::forgetMissingDevice()
{
    missingDeviceId.clear();
    index = -1;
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
            choice.name = juce::String::fromUTF8 (control.name.c_str());
            for (const auto& value : control.values)
                choice.options.add (juce::String::fromUTF8 (value.c_str()));

            const auto chosen = rig.getChoices().find (control.name);
            if (chosen != rig.getChoices().end())
                choice.current = std::max (0, choice.options.indexOf (juce::String::fromUTF8 (chosen->second.c_str())));
            list.add (std::move (choice));
        }
    return list;
}

void CapturedBlock::reapplyRigEntries()
{
    rig.applyDefaults();
}

void CapturedBlock::setSmooth (bool shouldBeSmooth)
{
    rig.setCrossfade (0.5, shouldBeSmooth ? 1.0 : 0.0);
}

void CapturedBlock::applyEntryLevels()
{
    const std::lock_guard hold (rig.getLock());
    if (! rig.isActive())
        return;

    const auto& files = rig.getDevice().entry.files;
    for (int side = 0; side < 2; ++side)
    {
        // Until the wanted capture is here, the side keeps the level of the one that still plays.
        const auto file = rig.getPlayingFile (side);
        if (juce::isPositiveAndBelow (file, static_cast<int> (files.size()))
            && files[static_cast<size_t> (file)].file == rig.getLoadedName (side))
            siteGains[static_cast<size_t> (side)] =
                static_cast<float> (std::pow (10.0, files[static_cast<size_t> (file)].output_db / 20.0));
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

    loading = true;
    if (runningFit != nullptr)
        *runningFit = true; // the player hears this load, and nobody the measurement

    pool->addJob (
        [this, token = std::weak_ptr (alive), job = std::move (*job)]() mutable
        {
            auto loaded = std::make_shared<RigPlayer::Loaded> (prepareCaptureModel (std::move (job)));
            juce::MessageManager::callAsync (
                [this, token, loaded]
                {
                    if (token.expired())
                        return;
                    loading = false;
                    installPreparedModel (std::move (*loaded));
                });
        });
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

    // Not under the lock: the owner takes its own here, and takes both the other way round when a device starts.
    if (onModelInstalled != nullptr)
        onModelInstalled();
}

void CapturedBlock::planFits()
{
    ++fitGeneration;
    fitQueue.clear();
    cleanMatches.clear();
    if (runningFit != nullptr)
        *runningFit = true;

    if (pack == nullptr || ! rig.isActive())
        return;

    // The time tells a pack from another one that has taken its place on the disk.
    catalogueKey =
        pack->file.getFullPathName() + "|" + juce::String (pack->file.getLastModificationTime().toMilliseconds());
    if (const auto known = catalogue.find (catalogueKey); known != catalogue.end())
    {
        cleanMatches = known->second;
        rig.addCleanMatches (cleanMatches);
        return;
    }

    const auto& device = rig.getDevice();
    const auto& alignment = rig.getAlignment();
    for (const auto& file : device.entry.files)
    {
        const auto isQueued = std::any_of (
            fitQueue.begin(), fitQueue.end(), [&file] (const FitAsk& ask) { return ask.file.file == file.file; });
        if (! file.file.empty() && ! isQueued && alignment.cleanMatches.count (file.file) == 0)
            fitQueue.push_back ({ pack, file, device.input_db, alignment });
    }
}

void CapturedBlock::serveFit (juce::ThreadPool* pool)
{
    if (fitQueue.empty() || runningFit != nullptr || loading)
        return;

    auto ask = std::move (fitQueue.front());
    fitQueue.pop_front();
    auto stop = std::make_shared<StopFlag> (false);

    if (pool == nullptr)
    {
        storeCleanMatches (fitGeneration, fitOne (ask, *stop));
        return;
    }

    runningFit = stop;
    pool->addJob (
        [this, token = std::weak_ptr (alive), stop, generation = fitGeneration, ask = std::move (ask)]
        {
            auto results = fitOne (ask, *stop);
            juce::MessageManager::callAsync (
                [this, token, stop, generation, ask, results]
                {
                    if (token.expired())
                        return;
                    runningFit.reset();
                    if (*stop && generation == fitGeneration)
                        fitQueue.push_front (ask);
                    else
                        storeCleanMatches (generation, results);
                });
        });
}

CapturedBlock::CleanMatches CapturedBlock::fitOne (const FitAsk& ask, const StopFlag& stop)
{
    CleanMatches results;
    try
    {
        const juce::ScopedNoDenormals noDenormals;
        NamStage stage;
        stage.prepare (48000.0, 512, 1);
        const auto bytes = readCapture (*ask.pack, ask.file.file);
        if (stage.loadModelFromMemory (bytes.data(), bytes.size(), 0.0f))
            if (const auto match =
                    fitCapture (stage, ask.file.file, ask.file.input_db + ask.inputDb, ask.alignment, stop))
                results[ask.file.file] = *match;
    }
    catch (const std::exception&)
    {
        // A capture that cannot be measured stays where its pack puts it.
    }
    return results;
}

void CapturedBlock::storeCleanMatches (int generation, const CleanMatches& results)
{
    if (generation != fitGeneration)
        return;

    for (const auto& [file, match] : results)
        cleanMatches[file] = match;
    if (! results.empty())
        rig.addCleanMatches (results);
    if (fitQueue.empty())
        catalogue[catalogueKey] = cleanMatches;
}

} // namespace wrenamp::core
