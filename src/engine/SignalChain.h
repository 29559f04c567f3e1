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
    void process (const Lanes& block, double hostBpm) noexcept;

    /** Message thread, whenever the latency may have changed: the samples by which the sound comes late. */
    int followLatency();

    /** A position in inputChannelKeys. */
    std::atomic<int> inputChoice { 0 };
    /** Which of the device's first two selectors is its boost switch; -1 when the chain's own one boosts. */
    std::atomic<int> boostSelector { -1 };
    /** Counts up before and after one sound takes the place of another. The chain keeps its settings until the old
        amplifier is silent. */
    std::atomic<unsigned> soundChanges { 0 };
    /** From here on the chain falls silent. */
    std::atomic<bool> hasEnded { false };

    DemoRiff demoRiff;
    PedalSection pedals;
    AmpSection amp;
    TimeEffects effects;
    CabSection cab;

    bool isTunerOn() const noexcept { return settingsReader.switches.read().isEnabled (Stage::tuner); }

    // For the interface
    analysis::AnalysisRing tunerInput;
    ChainMeters meters { effects.getChorusTrail(), pedals.getFilterTrail() };

private:
    float boostGainFor (const ChainSettings& settings) const noexcept;
    bool isStereo (const ChainSettings& settings) const noexcept;
    bool isMono (const ChainSettings& settings) const noexcept;

    bool keepsSettings (int numSamples) noexcept;
    void takeInput (const Lanes& block, const ChainSettings& settings) noexcept;
    void foldInputs (const Lanes& block, const ChainSettings& settings) noexcept;
    void runGate (const Lanes& block, const ChainSettings& settings) noexcept;
    void applyGate (const Lanes& block) noexcept;
    void playAmp (const Lanes& block, const ChainSettings& settings, StageClock& clock) noexcept;
    void playCab (const Lanes& block, const ChainSettings& settings, StageClock& clock) noexcept;
    void applyOutputGain (const Lanes& block, const ChainSettings& settings) noexcept;
    void finish (const Lanes& block, const ChainSettings& settings) noexcept;

    core::CapturedBlock& captures;
    const Product& product;
    ChainSettingsReader settingsReader;
    const juce::AudioParameterBool& hostBypassOn;
    const std::atomic<float>& outTrimDb;
    const std::atomic<bool>& glowWanted;

    double rate = 48000.0;
    unsigned lastSoundChange = 0;
    int patience = 0; // samples for which the next captures may keep their settings waiting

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

    juce::SmoothedValue<float> boostGain;
    BlockGain outputGain;
    LimiterSection limiter;
    BlockGain lastGain;
};

} // namespace wrenamp
