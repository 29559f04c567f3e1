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

/** Every stage of the amplifier in its order: guitar in, amplifier out. */
class SignalChain
{
public:
    /** All of these outlive the chain. */
    SignalChain (core::CapturedBlock&,
                 const juce::AudioProcessorValueTreeState&,
                 const juce::AudioParameterBool& hostBypass,
                 const Product&);

    /** While no block runs. */
    void prepare (double sampleRate, int maximumSamples, int numLanes);

    /** Works in place on at most the prepared lanes and samples. */
    void process (Lanes block, double hostBpm) noexcept;

    /** Message thread, whenever the latency may have changed: the samples by which the sound comes late. */
    int followLatency();

    /** A position in inputChannelKeys. */
    std::atomic<int> inputChoice { 0 };
    /** What the chosen device asks of the chain. */
    struct
    {
        std::atomic<float> inputGain { 1.0f };
        std::atomic<float> inputBoostDb { 0.0f };
        std::atomic<bool> shapesTone { false }; // the equaliser's tone controls are then flat, unless universal
        std::atomic<int> boostSelector { -1 };  // which of its first two selectors boosts; -1: the chain's own switch
    } device;
    /** From here on the chain falls silent. */
    std::atomic<bool> hasEnded { false };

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
    void takeInput (const Lanes& block) noexcept;
    void foldInputs (const Lanes& block) noexcept;
    void runGate (const Lanes& block) noexcept;
    void applyGate (const Lanes& block) noexcept;
    void playAmp (const Lanes& block, const ChainTurn& turn) noexcept;
    void playCab (const Lanes& block, const ChainTurn& turn) noexcept;
    void finish (const Lanes& block) noexcept;

    core::CapturedBlock& captures;
    const Product& product;
    ChainSettingsReader settingsReader;
    const eq::Parameters equaliser;
    ChainSettings settings; // of the present block
    const juce::AudioParameterBool& hostBypassOn;
    const std::atomic<bool>& glowWanted;

    double rate = 48000.0;

    InputMixer inputMixer;
    std::vector<float> folded;
    StageFader secondAmp, secondSide; // the second lane's own sound in front of the effects, and behind them
    EffectSwitch hostBypass;          // around the whole chain
    std::atomic<int> latency { 0 };   // of the whole chain
    BlockGain inputGain;
    GuitarGlow glow;

    dsp::CutFilter rumbleFilter;
    gate::NoiseGate gate;
    bool gateDecaysFast = false;

    dsp::CutFilter bassAmpCut, bassOutputCut;

    BlockGain outputGain;
    LimiterSection limiter;
    BlockGain lastGain;
};

} // namespace wrenamp
