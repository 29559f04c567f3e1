#pragma once

#include "dsp/CabConvolver.h"
#include "engine/ChainTurn.h"
#include "engine/EffectSwitch.h"
#include "engine/Product.h"

#include <atomic>

namespace wrenamp
{

/** The cabinet in the chain. A bass hears some of its amplifier directly beside it. */
class CabSection
{
public:
    explicit CabSection (const Product& productToPlay) : product (productToPlay) {}

    void prepare (double sampleRate, int maximumSamples, int numLanes, const ChainSettings& settings);

    void process (const Lanes& block, const ChainTurn& turn) noexcept;

    /** What still rings in it stays as loud as it was, although a gain behind it has changed by 1 / `gain`. */
    void keepTail (float gain) noexcept { tailGain *= gain; }

    dsp::CabConvolver convolver;

    std::atomic<bool> isMissing { false }; // the chosen response

private:
    void play (const Lanes& block, const ChainTurn& turn) noexcept;
    void convolve (const Lanes& block) noexcept;
    void addDirect (const Lanes& direct, const Lanes& block, float wantedShare) noexcept;

    const Product& product;
    EffectSwitch power;
    LaneBuffer dry;
    double rate = 48000.0;
    BlockGain audible;
    float tailGain = 1.0f; // behind the response; in front of it the sound is divided by the same
    float directShare = 0.0f;
    float directStep = 1.0f;
};

} // namespace wrenamp
