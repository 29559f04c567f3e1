#pragma once

#include "dsp/Limiter.h"
#include "engine/ChainMeters.h"
#include "engine/EffectSwitch.h"

namespace wrenamp
{

/** The limiter in the chain. Its latency is the same whether it is on or off. */
class LimiterSection
{
public:
    void prepare (double sampleRate, int maximumSamples, int numChannels, bool on);
    int latencySamples() const noexcept { return limiter.getLatencySamples(); }

    void process (const AudioBlock& block, bool on, float ceilingDb, ChainMeters& meters) noexcept;

private:
    limiter::Limiter limiter;
    EffectSwitch power;
    float appliedCeilingDb = 0.0f;
    bool prepared = false;
};

} // namespace wrenamp
