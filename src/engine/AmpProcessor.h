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

/** The complete amplifier without its window: parameters, audio processing and state. To use one of the members below,
    include that member's own header. */
class AmpProcessor final : public juce::AudioProcessor, private juce::Timer
{
public:
    explicit AmpProcessor (const Product&);
    ~AmpProcessor() override;

    // For the window, on the message thread

    const Product& product;
    juce::AudioProcessorValueTreeState parameters;

private:
    juce::AudioParameterBool& bypass; // the host's bypass parameter, not in the parameter tree
    struct Engine;
    std::unique_ptr<Engine> engine; // declared before the references below, which refer to its parts

public:
    core::CapturedBlock& captures;
    ChainMeters& meters;
    DemoRiff& demoRiff;
    std::atomic<int>& inputChoice; // index into inputChannelKeys
    analysis::Tuner& tuner;
    Workspace& workspace;
    DeviceSelection& deviceSelection;
    CabinetSync& cabinetSync;
    mossgate::appkit::UpdateChecker& updateChecker;

    /** Reads the device library again, after devices were added or removed. */
    void rescanDevices();

    /** Applies parameters and state to the stages now instead of at the next tick. */
    void syncChainFromState();

    /** Returns the complete state as sessions store it, including the impulse responses that it names. */
    std::string writeState();

    /** Loads the tree of a state from writeState(). Returns false when the tree is no state, or comes from an edition
        of another Product::Kind. */
    [[nodiscard]] bool readState (const juce::ValueTree&);

    /** Returns the live state as the text of a preset file. */
    juce::String writePreset();

    enum class PresetResult
    {
        loaded,
        notAPreset,
        otherKindOfAmp
    };

    /** Loads a preset as one undo step and marks the state as saved. Read the tree from the text of the file with
        readStateText(). */
    [[nodiscard]] PresetResult loadPreset (juce::ValueTree, const juce::String& name);

    /** Resets all parameters and the cabinet to their defaults, as one undo step. */
    void resetToDefault();

    /** Returns the host's tempo in beats per minute, or 0 when it reports none. Thread-safe. */
    double getHostTempo() const noexcept { return hostTempo.load (std::memory_order_relaxed); }

    /** Returns the gain that the chosen device adds between the pedals and its captures. */
    double ampInputOffsetDb() const;

    /** Fades out the output and keeps it silent. Call before the sound device stops, because stopping it during a note
        would click. */
    void fadeOut() noexcept;

    /** The regular work on the message thread, 30 times a second. */
    void tick();

    /** Stops the timer that calls tick(). For tools that process audio faster than real time: they call tick()
        themselves, in step with the audio. */
    void stopClock() { stopTimer(); }

    /** True when no capture or cabinet is being loaded, measured or rendered. */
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
    void setDevices (Devices&&);

    void timerCallback() override { tick(); }
    void afterStateReplaced();
    void syncChainAndState();
    void prepareForLoading (juce::ValueTree&);
    void applyLoadedState (juce::ValueTree);
    void reportLatency();
    void playChunk (float* const* channels, int numChannels, int numSamples) noexcept;
    double readHostTempo() const;
    int automaticStereoMode() const;
    int defaultDeviceIndex() const;

    // Audio
    SignalChain& chain;
    int preparedChannels = 0;
    int preparedSamples = 0;
    std::atomic<double> hostTempo { 0.0 };

    juce::String defaultDevice; // its name or rig id
    int lastAutomaticStereoMode;
    std::atomic<bool> hostStateApplied { false };

    JUCE_DECLARE_WEAK_REFERENCEABLE (AmpProcessor)
};

} // namespace wrenamp
