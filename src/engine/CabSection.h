#pragma once

#include "dsp/CabConvolver.h"
#include "engine/BlockContext.h"
#include "engine/EffectSwitch.h"
#include "engine/Product.h"

#include <atomic>

namespace wrenamp
{

/** The cabinet in the chain. In bass editions the player can mix in the direct signal of the amplifier. */
class CabSection
{
public:
    explicit CabSection (const Product& productToPlay) : product (productToPlay) {}

    void prepare (double sampleRate, int maximumSamples, int numChannels, const ChainSettings& settings);

    void process (const AudioBlock& block, const BlockContext& context) noexcept;

    /** Keeps the level of the cabinet's tail when a later gain jumps. `gain` is the old gain divided by the new one. */
    void keepTail (float gain) noexcept { tailGain *= gain; }

    dsp::CabConvolver convolver;

    std::atomic<bool> isMissing { false }; // the chosen impulse response was not found

private:
    void play (const AudioBlock& block, const BlockContext& context) noexcept;
    void convolve (const AudioBlock& block) noexcept;
    void addDirect (const AudioBlock& direct, const AudioBlock& block, float targetWeight) noexcept;

    const Product& product;
    EffectSwitch power;
    BlockBuffer dry;
    double rate = 48000.0;
    BlockGain muteGain;    // 0 while the chosen response is missing
    float tailGain = 1.0f; // multiplies the output; the input is divided by it, so that only the old tail changes
    float directWeight = 0.0f;
    float directStep = 1.0f;
};

} // namespace wrenamp
