#pragma once

#include "engine/Product.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>
#include <string>

namespace mossgate::appkit
{
class UpdateChecker;
}

namespace wrenamp::analysis
{
class Tuner;
}

namespace wrenamp::core
{
class CapturedBlock;
}

namespace wrenamp
{

class CabinetSync;
class DeviceSelection;
class DemoRiff;
class SignalChain;
struct ChainMeters;

/** The whole amplifier without its window: parameters, sound, state. Who works with one of its members includes that
    member's own header. */
class AmpProcessor final : public juce::AudioProcessor, private juce::Timer
{
public:
    explicit AmpProcessor (const Product&);
    ~AmpProcessor() override;

    // What the window works with, on the message thread

    const Product& product;
    juce::AudioProcessorValueTreeState parameters;

private:
    juce::AudioParameterBool& bypass; // the host's, outside the parameter tree
    struct Engine;
    std::unique_ptr<Engine> engine; // made before what follows, which are its parts

public:
    core::CapturedBlock& captures;
    ChainMeters& meters;
    DemoRiff& demoRiff;
    std::atomic<int>& inputChoice; // a position in inputChannelKeys
    analysis::Tuner& tuner;
    Workspace& workspace;
    DeviceSelection& deviceSelection;
    CabinetSync& cabinetSync;
    mossgate::appkit::UpdateChecker& updateChecker;

    /** Reads the device library again, after devices were added or removed. */
    void rescanDevices();

    /** Applies parameters and state to the stages now instead of at the next tick. */
    void syncChainFromState();

    /** The whole state as sessions store it, with the responses that it needs. */
    std::string writeState();

    /** Takes such a state over. False when it is none, or one of the other kind of edition. */
    [[nodiscard]] bool readState (const juce::ValueTree&);

    /** The live sound as a preset file stores it. */
    juce::String writePreset();

    enum class PresetAnswer
    {
        loaded,
        notAPreset,
        otherKindOfAmp
    };

    /** Plays such a preset, as one undoable step after which the sound counts as saved. `readStateText` makes the tree
        from a file. */
    [[nodiscard]] PresetAnswer loadPreset (juce::ValueTree, const juce::String& name);

    /** Every parameter back to its reset value and the default cabinet, as one undoable step. */
    void resetToDefault();

    /** What the host plays at, in beats per minute; 0 when it does not say. Any thread. */
    double getHostTempo() const noexcept { return hostTempo.load (std::memory_order_relaxed); }

    /** How much louder the captures hear the guitar than the pedals hand it on. */
    double ampInputOffsetDb() const;

    /** Fades the sound out for good. A device that stops in the middle of a note ends it with a click. */
    void fadeOut() noexcept;

    /** What happens thirty times a second. */
    void tick();

    /** For tools that play faster than time: from now on they call tick() by the clock of the sound. */
    void stopClock() { stopTimer(); }

    /** Nothing is being loaded, measured or rendered any more. */
    bool isIdle() const;

    // For the host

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
    struct Devices;
    AmpProcessor (const Product&, Devices&&);
    void takeDevices (Devices&&);

    void timerCallback() override { tick(); }
    void afterStateReplaced();
    void followNow();
    void noteSelection();
    void bringUpToDate (juce::ValueTree&);
    void applyLoadedState (juce::ValueTree);
    void reportLatency();
    void playChunk (float* const* channels, int numChannels, int numSamples) noexcept;
    double readHostTempo() const;
    int automaticStereoMode() const;
    int defaultDeviceIndex() const;

    // Audio
    SignalChain& chain;
    int preparedLanes = 0;
    int preparedSamples = 0;
    std::atomic<double> hostTempo { 0.0 };

    juce::String defaultDevice; // by name or identifier
    int lastAutomaticStereoMode;
    std::atomic<bool> hostStateApplied { false };

    JUCE_DECLARE_WEAK_REFERENCEABLE (AmpProcessor)
};

} // namespace wrenamp
