#pragma once

#include "dsp/Limiter.h"
#include "engine/ChainMeters.h"
#include "engine/Lanes.h"
#include "engine/LatencyDelay.h"
#include "engine/StageFader.h"

namespace wrenamp
{

/** The limiter in the chain. It takes its time whether it is on or off. */
class LimiterSection
{
public:
    void prepare (double sampleRate, int maximumSamples, int numLanes, bool on);
    int getLatencySamples() const noexcept { return limiter.getLatencySamples(); }

    void process (const Lanes& block, bool on, float ceilingDb, ChainMeters& meters) noexcept;

private:
    limiter::Limiter limiter;
    LatencyDelay dryDelay;
    LaneBuffer spare;
    StageFader fader;
    float appliedCeilingDb = 0.0f;
    bool prepared = false;
};

/** The untouched input, as late as the whole chain makes it, for the host's bypass switch. */
class HostBypass
{
public:
    void prepare (double sampleRate, int maximumSamples, bool bypassed);

    /** Any thread. */
    void setLatency (int samples) noexcept { latency.store (samples, std::memory_order_relaxed); }

    /** At the head of the chain. */
    void remember (const Lanes& input) noexcept;
    /** At its end. */
    void process (const Lanes& block, bool bypassed) noexcept;

private:
    LatencyDelay delay;
    LaneBuffer dry;
    StageFader fader;
    std::atomic<int> latency { 0 };
};

} // namespace wrenamp
