#include "engine/AmpProcessor.h"

#include "engine/AnalysisPump.h"
#include "engine/ParameterLayout.h"
#include "tables/Options.h"
#include "tables/ProductTable.h"

namespace wrenamp
{
namespace
{

using device::DeviceLibrary;

juce::Array<DeviceLibrary::Pack> scanDevices (const Product& product)
{
    return DeviceLibrary::scan (product.codeName, DeviceLibrary::Slot::Any, true);
}

juce::AudioProcessorValueTreeState::ParameterLayout
makeLayout (const Product& product, const juce::Array<DeviceLibrary::Pack>& devices, int stereoModeIndex)
{
    LayoutOptions options;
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

bool isMessageThread()
{
    const auto* messages = juce::MessageManager::getInstanceWithoutCreating();
    return messages == nullptr || messages->isThisTheMessageThread();
}

} // namespace

AmpProcessor::AmpProcessor (const Product& edition) : AmpProcessor (edition, scanDevices (edition)) {}

AmpProcessor::AmpProcessor (const Product& edition, const Devices& found)
    : AudioProcessor (BusesProperties()
                          .withInput ("Input", juce::AudioChannelSet::stereo())
                          .withOutput ("Output", juce::AudioChannelSet::stereo())),
      product (edition),
      parameters (*this, nullptr, "state", makeLayout (product, found, automaticStereoMode())),
      bypass (addBypass (*this)),
      chain (captures, parameters, bypass, product),
      workspace ([this] { return parameters.copyState(); },
                 [this] (const juce::ValueTree& state)
                 {
                     parameters.replaceState (state.createCopy());
                     afterStateReplaced();
                 }),
      devices (parameters, captures, workspace),
      cabinet (product, parameters, workspace, chain.cab),
      updateStore (prefs::UpdateStore::forProduct (product.codeName)),
      updateChecker (
          prefs::updateConfig (product.codeName, product.version, wrapperType == wrapperType_Standalone, updateStore)),
      deviceControls (product, parameters, captures, chain),
      stateBlock (product, parameters, workspace, cabinet.userIrs, chain.inputChoice),
      lastAutomaticStereoMode (automaticStereoMode())
{
    // The first reference makes what all others share, which only one thread may do.
    const juce::WeakReference<AmpProcessor> first (this);

    captures.onModelInstalled = [this] { reportLatency(); };
    cabinet.onStateChanged = [this] { updateHostDisplay (ChangeDetails().withNonParameterStateChanged (true)); };

    takeDevices (found);
    guard.emplace (*this, parameters, defaultDeviceIndex());
    if (product.createExtension != nullptr)
        extension = product.createExtension (*this);

    devices.stampDeviceSelection (false);
    parameters.state.setProperty (properties::cabOpening, openingCabIr, nullptr);
    cabinet.applyDefaultCabinet (parameters.state);
    cabinet.afterStateReplaced();
    workspace.reset();
    workspace.markSaved();
    stateBlock.refresh (true);
    startTimerHz (30);
}

AmpProcessor::~AmpProcessor()
{
    stopTimer();
}

// --- Sound ---

void AmpProcessor::prepareToPlay (double newSampleRate, int maximumBlockSize)
{
    // A device may start on a thread of its own, while the message thread follows the latency.
    const std::lock_guard hold (captures.rig.getLock());
    const auto rate = newSampleRate > 0.0 ? newSampleRate : 48000.0;
    preparedSamples = std::max (1, maximumBlockSize);
    preparedLanes = juce::jlimit (1, Lanes::most, std::max (getTotalNumInputChannels(), getTotalNumOutputChannels()));
    missingLanes.prepare (preparedSamples);

    chain.prepare (rate, preparedSamples, preparedLanes);
    cabinet.prepare();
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
    if (preparedLanes == 0)
        return;

    const juce::ScopedNoDenormals flushed;
    guard->check();
    hostBpm = readHostTempo();

    auto* const* channels = buffer.getArrayOfWritePointers();
    const auto numChannels = buffer.getNumChannels();
    for (int start = 0; start < buffer.getNumSamples(); start += preparedSamples)
    {
        const auto length = std::min (preparedSamples, buffer.getNumSamples() - start);
        std::array<float*, Lanes::most> part {};
        for (int lane = 0; lane < std::min (numChannels, preparedLanes); ++lane)
            part[static_cast<std::size_t> (lane)] = channels[lane] + start;

        playChunk (part.data(), std::min (numChannels, preparedLanes), length);

        for (int lane = preparedLanes; lane < numChannels; ++lane)
            juce::FloatVectorOperations::copy (channels[lane] + start, channels[0] + start, length);
    }
}

void AmpProcessor::playChunk (float* const* channels, int numChannels, int numSamples) noexcept
{
    if (numChannels >= preparedLanes)
    {
        chain.process ({ channels, preparedLanes, numSamples }, hostBpm);
        return;
    }

    // The last lane stands for those that the device does not send. Without any the stages ring out unheard.
    const auto all = missingLanes.like ({ nullptr, preparedLanes, numSamples });
    for (int lane = 0; lane < preparedLanes; ++lane)
        if (numChannels > 0)
            juce::FloatVectorOperations::copy (all[lane], channels[std::min (lane, numChannels - 1)], numSamples);
        else
            juce::FloatVectorOperations::clear (all[lane], numSamples);

    chain.process (all, hostBpm);
    for (int lane = 0; lane < numChannels; ++lane)
        juce::FloatVectorOperations::copy (channels[lane], all[lane], numSamples);
}

void AmpProcessor::reportLatency()
{
    const std::lock_guard hold (captures.rig.getLock());
    const auto latency = chain.followLatency();
    if (latency != getLatencySamples())
        setLatencySamples (latency);
}

double AmpProcessor::getTailLengthSeconds() const
{
    const auto filters = product.isBass() ? 0.17101265341043473 : 0.1;
    return juce::jlimit (8.0, 30.0, filters + chain.effects.getTailSeconds() + chain.cab.convolver.getLengthSeconds());
}

// --- State ---

void AmpProcessor::rescanDevices()
{
    takeDevices (scanDevices (product));
}

void AmpProcessor::takeDevices (const Devices& found)
{
    if (devices.rescanDevices (found))
        afterStateReplaced();
}

int AmpProcessor::defaultDeviceIndex() const
{
    return std::max (0, findDevice (captures.devices, defaultDeviceName));
}

void AmpProcessor::tick()
{
    if (extension != nullptr)
        extension->tick();

    workspace.poll();
    devices.syncDeviceParameters();
    syncChainFromState();
    analysis::pump (*this);
    devices.readDeviceSelection();
    stateBlock.refresh (false);
}

void AmpProcessor::syncChainFromState()
{
    // A device that starts on a thread of its own finds everything else in place with the next tick.
    if (isMessageThread())
    {
        deviceControls.applyParameters (capturePool);
        cabinet.applyParameters();
    }
    reportLatency();
}

void AmpProcessor::afterStateReplaced()
{
    devices.followState();
    cabinet.afterStateReplaced();
    if (extension != nullptr)
        extension->stateApplied();
}

bool AmpProcessor::isIdle() const
{
    return ! captures.isBusy() && ! cabinet.isRendering();
}

std::string AmpProcessor::writeState()
{
    return stateBlock.writeText();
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
    if (isMessageThread() && ! stateBlock.isRestorePending())
    {
        syncChainFromState();
        devices.readDeviceSelection();
        stateBlock.refresh (true);
    }
    stateBlock.copyTo (destination);
}

void AmpProcessor::setStateInformation (const void* data, int size)
{
    hostStateApplied = true;
    const auto numBytes = static_cast<std::size_t> (std::max (0, size));
    const auto tree = readStateText (StateBlock::readText (data, numBytes));
    if (! isStateTree (tree) || ! readProductStamp (tree, product))
        return;

    if (const auto choice = inputChannelKeys.indexOf (tree["input"].toString()); choice >= 0)
        chain.inputChoice = choice;

    stateBlock.beginRestore (data, numBytes);
    const auto apply = [tree] (AmpProcessor& processor)
    {
        processor.applyLoadedState (tree);
        processor.stateBlock.endRestore();
        processor.stateBlock.refresh (true);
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

void AmpProcessor::applyLoadedState (juce::ValueTree tree)
{
    extractEmbeddedIrs (cabinet.userIrs, tree);
    stripProductStamp (tree);
    readInputTrimAndGate (tree, product);
    readCabinetState (tree);
    cabinet.applyCabIrFromState (tree);

    if (! workspace.load (tree) && tree.hasType (parameters.state.getType()))
    {
        parameters.replaceState (tree);
        workspace.reset();
        afterStateReplaced();
        workspace.markSaved();
    }
    devices.syncDeviceParameters();
}

void AmpProcessor::resetToDefault()
{
    syncChainFromState();
    devices.readDeviceSelection();

    auto state = parameters.copyState();
    state.removeProperty (properties::deviceName, nullptr);
    for (int dial = 0; dial < dialCount; ++dial)
        state.removeProperty (properties::dialPosition (dial), nullptr);

    const auto defaultDevice = defaultDeviceIndex();
    for (const auto* parameter : getParameters())
        if (const auto* ranged = dynamic_cast<const juce::RangedAudioParameter*> (parameter))
            if (auto stored = state.getChildWithProperty ("id", ranged->getParameterID()); stored.isValid())
                stored.setProperty (
                    "value", ranged->convertFrom0to1 (parameterResetValue (*ranged, defaultDevice)), nullptr);

    cabinet.applyDefaultCabinet (state);
    workspace.applyTree (workspace.getActive(), state, "Reset to default");
}

// --- What the host asks ---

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
        return 0;
    if (wrapperType == wrapperType_Standalone)
        return 2;
    return getTotalNumInputChannels() >= 2 ? 1 : 0;
}

/** Follows the host's layout for as long as neither the player nor a saved state has chosen. */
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
