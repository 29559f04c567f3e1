#pragma once

#include "analysis/AnalysisRing.h"
#include "dsp/NoiseGate.h"
#include "engine/AmpSection.h"
#include "engine/CabSection.h"
#include "engine/DemoRiff.h"
#include "engine/GuitarGlow.h"
#include "engine/InputMixer.h"
#include "engine/LimiterSection.h"
#include "engine/PedalSection.h"
#include "engine/SoundChange.h"
#include "engine/TimeEffects.h"

namespace wrenamp
{

/** The complete signal path from the guitar input to the output, with all stages in processing order. */
class SignalChain
{
public:
    /** The arguments must outlive the chain. */
    SignalChain (core::CapturedBlock&,
                 const juce::AudioProcessorValueTreeState&,
                 const juce::AudioParameterBool& hostBypass,
                 const Product&);

    /** Call only while audio is stopped. */
    void prepare (double sampleRate, int maximumSamples, int numChannels);

    /** Audio thread only. Works in place, on no more channels and samples than prepared. */
    void process (AudioBlock block, double hostBpm) noexcept;

    /** Call whenever the latency may have changed, not on the audio thread. Returns the chain's latency in samples. */
    int updateLatency();

    /** Index into inputChannelKeys. */
    std::atomic<int> inputChoice { 0 };
    /** Settings that the selected device defines for the chain. */
    struct
    {
        std::atomic<float> knobGain { 1.0f }; // of the gain knob, if the device has a single capture
        std::atomic<float> inputBoostDb { 0.0f };
        std::atomic<bool> shapesTone { false }; // replaces the equaliser's tone controls, except in "Universal EQ"
        std::atomic<int> boostSelector { -1 };  // which of its first two selectors is its boost switch; -1: none
    } device;
    /** Once set, the chain fades out and stays silent. */
    std::atomic<bool> shouldFadeOut { false };

    DemoRiff demoRiff;
    PedalSection pedals;
    AmpSection amp;
    TimeEffects effects;
    CabSection cab;

    SoundChange soundChange;

    bool isTunerOn() const noexcept { return settingsReader.switches.read().isEnabled (Stage::tuner); }

    // For the interface
    analysis::AnalysisRing tunerInput;
    ChainMeters meters { effects.getChorusTrail(), pedals.getFilterTrail() };

private:
    float getOutputGain() const noexcept;
    bool isStereo() const noexcept;
    bool isMono() const noexcept;

    const ChainSettings& readSettings (double hostBpm) noexcept;
    void jumpToSettings (int numSamples) noexcept;
    void prepareInput (const AudioBlock& block) noexcept;
    void selectInput (const AudioBlock& block) noexcept;
    void runGate (const AudioBlock& block) noexcept;
    void applyGate (const AudioBlock& block) noexcept;
    void playAmp (const AudioBlock& block, const BlockContext& context) noexcept;
    void playCab (AudioBlock block, const BlockContext& context) noexcept;
    void finish (const AudioBlock& block) noexcept;

    core::CapturedBlock& captures;
    const Product& product;
    ChainSettingsReader settingsReader;
    const eq::Parameters equaliser;
    ChainSettings settings; // of the current block
    const juce::AudioParameterBool& hostBypassOn;
    const std::atomic<bool>& glowWanted;

    double rate = 48000.0;

    InputMixer inputMixer;
    std::vector<float> monoInput;
    // Crossfade the second channel from a copy of the first one to its own signal: before and after the effects.
    StageFader secondAmp, secondEffects;
    EffectSwitch hostBypass;        // around the whole chain
    std::atomic<int> latency { 0 }; // of the whole chain
    BlockGain inputTrim;
    GuitarGlow glow;

    dsp::CutFilter rumbleFilter;
    gate::NoiseGate gate;
    bool gateDecaysFast = false;

    dsp::CutFilter bassAmpCut, bassOutputCut;
    bool isCabDue = false; // the cabinet takes over the new settings in the next block

    BlockGain outputGain;
    LimiterSection limiter;
    BlockGain muteGain; // mutes the output for the tuner and after `shouldFadeOut`
};

} // namespace wrenamp
