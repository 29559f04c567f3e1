#pragma once

#include "dsp/CabConvolver.h"
#include "engine/ChainMeters.h"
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

    void prepare (double sampleRate, int maximumSamples, int numLanes, bool on, float mixPercent);

    /** A guitar has no mix: it hears the cabinet alone. */
    void process (const Lanes& block, bool on, float mixPercent, ChainMeters& meters) noexcept;

    dsp::CabConvolver convolver;

    /** The chosen response is missing: better nothing than the bare amplifier. */
    std::atomic<bool> silent { false };

private:
    void play (const Lanes& block, float mixPercent, ChainMeters& meters) noexcept;
    void addDirect (const Lanes& direct, const Lanes& block, float wantedShare) noexcept;

    const Product& product;
    EffectSwitch power;
    LaneBuffer dry;
    double rate = 48000.0;
    BlockGain audible;
    float directShare = 0.0f;
    float directStep = 1.0f;
};

} // namespace wrenamp
