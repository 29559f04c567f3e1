#pragma once

#include "capture/CapturedBlock.h"
#include "dsp/Equaliser.h"
#include "engine/BlockContext.h"
#include "engine/EffectSwitch.h"

namespace wrenamp
{

/** The amplifier in the chain: the device's captures, then the player's equaliser. */
class AmpSection
{
public:
    explicit AmpSection (core::CapturedBlock& capturesToPlay) : captures (capturesToPlay) {}

    void prepare (double sampleRate, int maximumSamples, int numChannels, const ChainSettings& settings);

    void process (const AudioBlock& block, const BlockContext& context) noexcept;

    /** Call whenever a capture may have been loaded, not on the audio thread. Returns the captures' latency. */
    int updateLatency();

private:
    void play (AudioBlock block, const BlockContext& context) noexcept;
    void ringOut (const AudioBlock& block, StageClock& clock) noexcept;
    void applySideOutputGains (const AudioBlock& block, const std::array<float, 2>& gains) noexcept;

    core::CapturedBlock& captures;
    EffectSwitch power;
    eq::Equaliser equaliser;
    double rate = 48000.0;
    std::vector<float> input; // copy of the block before the captures, for the meters
    BlockGain inputGain;
    std::array<juce::LinearSmoothedValue<float>, 2> sideOutputGains { 1.0f, 1.0f };
    float mix = 0.0f;         // weight of the rig player's side 1 at the end of the last block
    bool isWarmingUp = false; // a capture warmed up in the last block; updated only while the amplifier is off
};

} // namespace wrenamp
