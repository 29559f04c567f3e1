#include "engine/AmpProcessor.h"

#include "analysis/Tuner.h"
#include "dsp/Chorus.h"
#include "engine/AnalysisPump.h"
#include "engine/CabinetSync.h"
#include "engine/DeviceControls.h"
#include "engine/DeviceSelection.h"
#include "engine/GestureSteps.h"
#include "engine/ParameterGuard.h"
#include "engine/ParameterLayout.h"
#include "engine/SignalChain.h"
#include "engine/StateBlock.h"
#include "platform/DataFolders.h"
#include "platform/PoolWork.h"
#include "platform/Utf8.h"
#include "tables/Options.h"
#include "tables/ProductTable.h"
#include "update/UpdateChecker.h"
#include "update/UpdateStore.h"

namespace wrenamp
{
namespace
{

using device::DeviceLibrary;

using Packs = juce::Array<DeviceLibrary::Pack>;

/** Returns the rig id of the first pack in the installed set list, or an empty string. */
juce::String firstFactoryDevice (const Product& product, const Packs& devices)
{
    for (const auto& path : platform::loadFactorySet (platform::factoryFolder (product.codeName), product.codeName))
        for (const auto& pack : devices)
            if (pack.factory && pack.file.getFileName() == path)
                return platform::textOf (pack.rigId);
    return {};
}

juce::AudioProcessorValueTreeState::ParameterLayout
makeLayout (const Product& product, const Packs& devices, const juce::String& factoryDevice, int stereoModeIndex)
{
    LayoutOptions options;
    options.defaultDeviceKey = factoryDevice;
    options.useKeyDevicePositions = factoryDevice.isNotEmpty();
    options.stereoModeIndex = stereoModeIndex;
    auto layout = buildParameterLayout (devices, options);
    if (product.addParameters != nullptr)
        product.addParameters (layout);
    return layout;
}

juce::AudioParameterBool& addBypass (juce::AudioProcessor& processor)
{
    auto owned = std::make_unique<juce::AudioParameterBool> (juce::ParameterID (ids::bypass, 1), "Bypass", false);
    auto& parameter = *owned;
    processor.addParameter (owned.release());
    return parameter;
}

/** Returns whether a new state is another sound, see SoundChange. Otherwise the controls glide to their new values. A
    state is another sound when more than one control differs; the user's own impulse response counts as a control. If
    `isEdit` is true, the device must differ as well. */
bool isOtherSound (const juce::AudioProcessorValueTreeState& live, const juce::ValueTree& state, bool isEdit)
{
    const auto differs = [&live] (const juce::ValueTree& stored)
    {
        const auto* value = live.getRawParameterValue (stored["id"].toString());
        return value != nullptr && *value != static_cast<float> (stored["value"]);
    };
    const auto hasOtherCabinet = live.state[properties::cabIrUser] != state[properties::cabIrUser];
    return std::count_if (state.begin(), state.end(), differs) + (hasOtherCabinet ? 1 : 0) > 1
           && (! isEdit || differs (state.getChildWithProperty ("id", ids::preampDevice)));
}

bool isMessageThread()
{
    const auto* messages = juce::MessageManager::getInstanceWithoutCreating();
    return messages == nullptr || messages->isThisTheMessageThread();
}

} // namespace

/** The devices that a scan of the library has found. */
struct AmpProcessor::Devices
{
    explicit Devices (const Product& edition)
        : packs (DeviceLibrary::scan (edition.codeName, DeviceLibrary::Slot::Any, true)),
          factoryDevice (firstFactoryDevice (edition, packs))
    {
    }

    Packs packs;
    juce::String factoryDevice;
};

/** The parts of the processor. */
struct AmpProcessor::Engine
{
    explicit Engine (AmpProcessor& owner)
        : chain (captures, owner.parameters, owner.bypass, owner.product),
          workspace ([&owner] { return owner.parameters.copyState(); },
                     [&owner] (const juce::ValueTree& state, bool isEdit)
                     {
                         const auto changesSound = isOtherSound (owner.parameters, state, isEdit);
                         if (changesSound)
                             owner.chain.soundChange.begin();
                         owner.parameters.replaceState (state.createCopy());
                         owner.afterStateReplaced();
                         if (changesSound)
                             owner.chain.soundChange.end();
                     }),
          gestures (owner.parameters, workspace),
          deviceSelection (owner.parameters, captures, workspace),
          cabinetSync (owner.product, owner.parameters, workspace, chain.cab),
          updateStore (prefs::UpdateStore::forProduct (owner.product.codeName)),
          updateChecker (prefs::updateConfig (
              owner.product.codeName, owner.product.version, owner.wrapperType == wrapperType_Standalone, updateStore)),
          deviceControls (owner.product, owner.parameters, captures, chain),
          stateBlock (owner.product, owner.parameters, workspace, cabinetSync.userIrs, chain.inputChoice)
    {
    }

    platform::SingleThreadPool capturePool; // destroyed after the captures, which tell their jobs to stop
    core::CapturedBlock captures;
    SignalChain chain;
    analysis::Tuner tuner;
    Workspace workspace;
    GestureSteps gestures;
    DeviceSelection deviceSelection;
    CabinetSync cabinetSync;
    std::shared_ptr<prefs::UpdateStore> updateStore; // one for all processors of an edition
    mossgate::appkit::UpdateChecker updateChecker;

    DeviceControls deviceControls;
    std::optional<ParameterGuard> guard; // made once the devices are known
    StateBlock stateBlock;
    BlockBuffer paddedInput;
    std::unique_ptr<EditionExtension> extension;
};

AmpProcessor::AmpProcessor (const Product& edition) : AmpProcessor (edition, Devices (edition)) {}

AmpProcessor::AmpProcessor (const Product& edition, Devices&& found)
    : AudioProcessor (BusesProperties()
                          .withInput ("Input", juce::AudioChannelSet::stereo())
                          .withOutput ("Output", juce::AudioChannelSet::stereo())),
      product (edition),
      parameters (
          *this, nullptr, "state", makeLayout (product, found.packs, found.factoryDevice, automaticStereoMode())),
      bypass (addBypass (*this)),
      engine (std::make_unique<Engine> (*this)),
      captures (engine->captures),
      meters (engine->chain.meters),
      demoRiff (engine->chain.demoRiff),
      inputChoice (engine->chain.inputChoice),
      tuner (engine->tuner),
      workspace (engine->workspace),
      deviceSelection (engine->deviceSelection),
      cabinetSync (engine->cabinetSync),
      updateChecker (engine->updateChecker),
      chain (engine->chain),
      lastAutomaticStereoMode (automaticStereoMode())
{
    // The first WeakReference allocates the pointer that all later ones share, which is not thread-safe.
    const juce::WeakReference<AmpProcessor> first (this);

    captures.onModelInstalled = [this] { reportLatency(); };
    deviceSelection.applyParameters = [this] { syncChainFromState(); };
    cabinetSync.onStateChanged = [this] { updateHostDisplay (ChangeDetails().withNonParameterStateChanged (true)); };

    setDevices (std::move (found));
    engine->guard.emplace (*this, parameters, defaultDeviceIndex());
    if (product.createExtension != nullptr)
        engine->extension = product.createExtension (*this);

    parameters.state.setProperty (properties::cabOpening, openingCabIr, nullptr);
    cabinetSync.applyDefaultCabinet (parameters.state);
    cabinetSync.afterStateReplaced();
    workspace.reset();
    workspace.markSaved();
    engine->stateBlock.refresh (true);
    engine->stateBlock.takeChanged();
    startTimerHz (30);
}

AmpProcessor::~AmpProcessor()
{
    stopTimer();
    DeviceLibrary::saveCache (product.codeName);
}

// Audio

void AmpProcessor::prepareToPlay (double newSampleRate, int maximumBlockSize)
{
    // A sound device may call this on its own thread while the message thread updates the latency.
    const std::lock_guard hold (captures.rig.getLock());
    const auto rate = newSampleRate > 0.0 ? newSampleRate : 48000.0;
    preparedSamples = std::max (1, maximumBlockSize);
    preparedChannels =
        juce::jlimit (1, AudioBlock::maxChannels, std::max (getTotalNumInputChannels(), getTotalNumOutputChannels()));
    engine->paddedInput.prepare (preparedSamples);

    chain.prepare (rate, preparedSamples, preparedChannels);
    cabinetSync.prepare();
    syncChainFromState();
}

double AmpProcessor::readHostTempo() const
{
    const auto* host = getPlayHead();
    const auto position = host == nullptr ? juce::Optional<juce::AudioPlayHead::PositionInfo>() : host->getPosition();
    return position.hasValue() ? std::max (0.0, position->getBpm().orFallback (0.0)) : 0.0;
}

void AmpProcessor::processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer&)
{
    if (preparedChannels == 0)
        return;

    const juce::ScopedNoDenormals flushed;
    engine->guard->check();
    hostTempo.store (readHostTempo(), std::memory_order_relaxed);

    auto* const* channels = buffer.getArrayOfWritePointers();
    const auto numChannels = buffer.getNumChannels();
    for (int start = 0, length = 0; start < buffer.getNumSamples(); start += length)
    {
        // Process short chunks during a change of sound: the silence between the two sounds lasts for whole chunks.
        const auto longest = chain.soundChange.isUnderWay() ? std::min (64, preparedSamples) : preparedSamples;
        length = std::min (longest, buffer.getNumSamples() - start);
        std::array<float*, AudioBlock::maxChannels> part {};
        for (int channel = 0; channel < std::min (numChannels, preparedChannels); ++channel)
            part[static_cast<std::size_t> (channel)] = channels[channel] + start;

        playChunk (part.data(), std::min (numChannels, preparedChannels), length);

        for (int channel = preparedChannels; channel < numChannels; ++channel)
            juce::FloatVectorOperations::copy (channels[channel] + start, channels[0] + start, length);
    }
}

void AmpProcessor::playChunk (float* const* channels, int numChannels, int numSamples) noexcept
{
    if (numChannels >= preparedChannels)
    {
        chain.process ({ channels, preparedChannels, numSamples }, getHostTempo());
        return;
    }

    // Copy the last channel into those that the device does not send. Without any input, process silence: the tails of
    // the stages then die away.
    const auto all = engine->paddedInput.like ({ nullptr, preparedChannels, numSamples });
    for (int channel = 0; channel < preparedChannels; ++channel)
        if (numChannels > 0)
            juce::FloatVectorOperations::copy (all[channel], channels[std::min (channel, numChannels - 1)], numSamples);
        else
            juce::FloatVectorOperations::clear (all[channel], numSamples);

    chain.process (all, getHostTempo());
    for (int channel = 0; channel < numChannels; ++channel)
        juce::FloatVectorOperations::copy (channels[channel], all[channel], numSamples);
}

void AmpProcessor::fadeOut() noexcept
{
    chain.shouldFadeOut.store (true, std::memory_order_relaxed);
}

void AmpProcessor::reportLatency()
{
    const std::lock_guard hold (captures.rig.getLock());
    const auto latency = chain.updateLatency();
    if (latency != getLatencySamples())
        setLatencySamples (latency);
}

double AmpProcessor::ampInputOffsetDb() const
{
    return captures.rig.getDevice().input_db
           + static_cast<double> (chain.device.inputBoostDb.load (std::memory_order_relaxed));
}

double AmpProcessor::getTailLengthSeconds() const
{
    constexpr auto filterTail = 0.1;
    const auto chorusTail = product.isBass() ? chorus::Chorus::getLongestTailSeconds() : 0.0f;
    return juce::jlimit (
        8.0, 30.0, filterTail + chorusTail + chain.effects.getTailSeconds() + chain.cab.convolver.getLengthSeconds());
}

// State

void AmpProcessor::rescanDevices()
{
    cabinetSync.findMissingFactoryIr();
    setDevices (Devices (product));
}

void AmpProcessor::setDevices (Devices&& found)
{
    defaultDevice = found.factoryDevice.isEmpty() ? defaultDeviceName : found.factoryDevice;
    deviceSelection.rescanDevices (std::move (found.packs));
}

int AmpProcessor::defaultDeviceIndex() const
{
    return std::max (0, findDevice (captures.devices, defaultDevice, {}));
}

void AmpProcessor::tick()
{
    if (engine->extension != nullptr)
        engine->extension->tick();

    workspace.poll();
    syncChainAndState();
    analysis::pump (*this, chain);
    engine->gestures.finish();
    engine->stateBlock.refresh (false);
    if (engine->stateBlock.takeChanged())
        updateHostDisplay (ChangeDetails().withNonParameterStateChanged (true));
}

void AmpProcessor::syncChainFromState()
{
    // When a sound device starts on its own thread, the next tick does this.
    if (isMessageThread())
    {
        deviceSelection.readDeviceSelection();
        engine->deviceControls.applyParameters (engine->capturePool);
        cabinetSync.applyParameters();
    }
    reportLatency();
}

void AmpProcessor::afterStateReplaced()
{
    deviceSelection.syncDeviceParameters();
    engine->deviceControls.reapplySelectors();
    cabinetSync.afterStateReplaced();
    // Do not wait for the next tick: the old amplifier and cabinet would play until then.
    engine->deviceControls.applyParameters (engine->capturePool);
    cabinetSync.applyParameters();
    if (engine->extension != nullptr)
        engine->extension->stateApplied();
}

bool AmpProcessor::isIdle() const
{
    return ! captures.isBusy() && ! cabinetSync.isRendering();
}

std::string AmpProcessor::writeState()
{
    return engine->stateBlock.writeText();
}

bool AmpProcessor::readState (const juce::ValueTree& tree)
{
    if (! isStateTree (tree) || ! readProductStamp (tree, product))
        return false;

    applyLoadedState (tree.createCopy());
    return true;
}

void AmpProcessor::getStateInformation (juce::MemoryBlock& destination)
{
    if (isMessageThread() && ! engine->stateBlock.isRestorePending())
    {
        syncChainAndState();
        engine->stateBlock.refresh (true);
    }
    engine->stateBlock.copyTo (destination);
}

void AmpProcessor::setStateInformation (const void* data, int size)
{
    hostStateApplied = true;
    const auto numBytes = static_cast<std::size_t> (std::max (0, size));
    const auto tree = StateBlock::readTree (data, numBytes, product);
    if (! tree.isValid())
        return;

    if (const auto choice = inputChannelKeys.indexOf (tree["input"].toString()); choice >= 0)
        chain.inputChoice = choice;

    engine->stateBlock.beginRestore (data, numBytes);
    const auto apply = [tree] (AmpProcessor& processor)
    {
        processor.applyLoadedState (tree);
        processor.engine->stateBlock.endRestore();
        processor.engine->stateBlock.refresh (true);
    };

    if (isMessageThread())
        apply (*this);
    else
        juce::MessageManager::callAsync (
            [apply, self = juce::WeakReference<AmpProcessor> (this)]
            {
                if (self != nullptr)
                    apply (*self);
            });
}

/** Prepares the tree of a session or preset for loading: takes out the embedded impulse responses and converts states
    of older versions. */
void AmpProcessor::prepareForLoading (juce::ValueTree& tree)
{
    extractEmbeddedIrs (cabinetSync.userIrs, tree);
    stripProductStamp (tree);
    readInputTrimAndGate (tree, product);
    readCabinetState (tree);
    forgetOldDevices (tree);

    // Editions with a default cabinet design do not need this: they render the design that the state names.
    if (product.defaultCabDesign == nullptr)
        cabinetSync.applyCabIrFromState (tree);
}

void AmpProcessor::applyLoadedState (juce::ValueTree tree)
{
    prepareForLoading (tree);
    juce::ignoreUnused (workspace.load (tree)); // a tree without a live state changes nothing
}

juce::String AmpProcessor::writePreset()
{
    syncChainAndState();
    return writePresetText (parameters.copyState(), cabinetSync.userIrs, product);
}

AmpProcessor::PresetResult AmpProcessor::loadPreset (juce::ValueTree tree, const juce::String& name)
{
    if (! tree.hasType (parameters.state.getType()))
        return PresetResult::notAPreset;
    if (! readProductStamp (tree, product))
        return PresetResult::otherKindOfAmp;

    prepareForLoading (tree);
    workspace.applyTree (workspace.getActive(), tree, "Load " + name);
    workspace.markSaved();
    return PresetResult::loaded;
}

/** Applies the parameters to the chain, and completes the state: with the names of the device and its dial positions,
    and with the options of the capture that plays. */
void AmpProcessor::syncChainAndState()
{
    syncChainFromState();
    engine->deviceControls.correctSelectors (workspace);
}

void AmpProcessor::resetToDefault()
{
    syncChainAndState();

    // Without names, the parameters select the device and the positions of its dials.
    auto state = parameters.copyState();
    state.removeProperty (properties::deviceName, nullptr);
    state.removeProperty (properties::deviceIdentity, nullptr);
    for (int dial = 0; dial < dialCount; ++dial)
        state.removeProperty (properties::dialPosition (dial), nullptr);

    const auto defaultIndex = defaultDeviceIndex();
    for (const auto* parameter : getParameters())
        if (const auto* ranged = dynamic_cast<const juce::RangedAudioParameter*> (parameter))
            if (auto stored = state.getChildWithProperty ("id", ranged->getParameterID()); stored.isValid())
                stored.setProperty (
                    "value", ranged->convertFrom0to1 (parameterResetValue (*ranged, defaultIndex)), nullptr);

    cabinetSync.applyDefaultCabinet (state);
    workspace.applyTree (workspace.getActive(), state, "Reset to default");
    syncChainAndState();
}

// Queries by the host

const juce::String AmpProcessor::getName() const
{
    return juce::String (displayNameOf (product.codeName));
}

juce::AudioProcessorEditor* AmpProcessor::createEditor()
{
    return product.createEditor == nullptr ? nullptr : product.createEditor (*this);
}

bool AmpProcessor::isBusesLayoutSupported (const BusesLayout& layout) const
{
    const auto input = layout.getMainInputChannelSet();
    return (input == juce::AudioChannelSet::mono() || input == juce::AudioChannelSet::stereo())
           && layout.getMainOutputChannelSet() == input;
}

int AmpProcessor::automaticStereoMode() const
{
    if (product.isBass())
        return StereoMode::mono;
    if (wrapperType == wrapperType_Standalone)
        return StereoMode::stereoSpace;
    return getTotalNumInputChannels() >= 2 ? StereoMode::stereo : StereoMode::mono;
}

/** Sets the stereo mode by the host's channel layout, until the player or a saved state has chosen a mode. */
void AmpProcessor::processorLayoutsChanged()
{
    auto* parameter = dynamic_cast<juce::AudioParameterChoice*> (parameters.getParameter (ids::stereoMode));
    const auto wanted = automaticStereoMode();
    if (hostStateApplied || parameter == nullptr || parameter->getIndex() != lastAutomaticStereoMode
        || wanted == lastAutomaticStereoMode)
        return;

    lastAutomaticStereoMode = wanted;
    *parameter = wanted;
}

} // namespace wrenamp
