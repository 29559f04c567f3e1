#pragma once

#include "analysis/Tuner.h"
#include "engine/CabinetSync.h"
#include "engine/DeviceControls.h"
#include "engine/DeviceSelection.h"
#include "engine/ParameterGuard.h"
#include "engine/PatientPool.h"
#include "engine/SignalChain.h"
#include "engine/StateBlock.h"
#include "engine/Workspace.h"
#include "update/UpdateChecker.h"
#include "update/UpdateStore.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** The whole amplifier without its window: parameters, sound, state. */
class AmpProcessor final : public juce::AudioProcessor, private juce::Timer
{
public:
    explicit AmpProcessor (const Product&);
    ~AmpProcessor() override;

    // --- What the window works with, on the message thread ---

    const Product& product;
    juce::AudioProcessorValueTreeState parameters;

private:
    juce::AudioParameterBool& bypass; // the host's, outside the parameter tree
    PatientPool capturePool;          // goes after the captures, which tell their jobs to stop

public:
    core::CapturedBlock captures;
    SignalChain chain;
    analysis::Tuner tuner;
    Workspace workspace;
    DeviceSelection devices;
    CabinetSync cabinet;
    std::shared_ptr<prefs::UpdateStore> updateStore; // one for all processors of an edition
    mossgate::appkit::UpdateChecker updateChecker;

    /** Reads the device library again, after devices were added or removed. */
    void rescanDevices();

    /** Applies parameters and state to the stages now instead of at the next tick. */
    void syncChainFromState();

    /** The state as sessions and presets store it, with the responses that it needs. */
    std::string writeState();

    /** Takes such a state over. False when it is none, or one of the other kind of edition. */
    [[nodiscard]] bool readState (const juce::ValueTree&);

    /** Every parameter back to its reset value and the default cabinet, as one undoable step. */
    void resetToDefault();

    /** What happens thirty times a second. */
    void tick();

    /** For tools that play faster than time: from now on they call tick() by the clock of the sound. */
    void stopClock() { stopTimer(); }

    /** Nothing is being loaded, measured or rendered any more. */
    bool isIdle() const;

    // --- For the host ---

    const juce::String getName() const override;
    void prepareToPlay (double sampleRate, int maximumBlockSize) override;
    void releaseResources() override {}
    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    using AudioProcessor::processBlock;

    double getTailLengthSeconds() const override;
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    juce::AudioProcessorParameter* getBypassParameter() const override { return &bypass; }

    juce::AudioProcessorEditor* createEditor() override;
    bool hasEditor() const override { return product.createEditor != nullptr; }

    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return {}; }
    void changeProgramName (int, const juce::String&) override {}

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void*, int) override;

    bool isBusesLayoutSupported (const BusesLayout&) const override;
    void processorLayoutsChanged() override;

private:
    using Devices = juce::Array<device::DeviceLibrary::Pack>;

    AmpProcessor (const Product&, const Devices&);
    void takeDevices (const Devices&);

    void timerCallback() override { tick(); }
    void afterStateReplaced();
    void applyLoadedState (juce::ValueTree);
    void reportLatency();
    void playChunk (float* const* channels, int numChannels, int numSamples) noexcept;
    double readHostTempo() const;
    int automaticStereoMode() const;
    int defaultDeviceIndex() const;

    DeviceControls deviceControls;
    std::optional<ParameterGuard> guard; // made once the devices are known
    StateBlock stateBlock;
    std::unique_ptr<EditionExtension> extension;

    // Audio
    int preparedLanes = 0;
    int preparedSamples = 0;
    LaneBuffer missingLanes;
    double hostBpm = 0.0;

    int lastAutomaticStereoMode;
    std::atomic<bool> hostStateApplied { false };

    JUCE_DECLARE_WEAK_REFERENCEABLE (AmpProcessor)
};

} // namespace wrenamp
