#pragma once

#include "engine/Lanes.h"
#include "engine/LatencyDelay.h"

namespace wrenamp
{

/** Takes an effect in and out of the sound while it plays. The dry sound comes as late as the effect makes its own, and
    each fades into the other. */
class EffectSwitch
{
public:
    /** While no block runs. An effect that starts with a tick of its own settles unheard. */
    void prepare (double sampleRate, int maximumSamples, bool on, int longestLatency = 0, double settlingSeconds = 0.0);

    /** In front of the effect. False: nobody hears it, so it may rest. */
    bool begin (const Lanes& block, bool on, int latency = 0) noexcept;

    /** Behind the effect: leaves what is to be heard. */
    void end (const Lanes& block) noexcept;

    /** In place of both while nobody hears either sound: listens on, so that the effect can come back without a gap. */
    void rest (const Lanes& block) noexcept;

    /** Message thread, whenever the latency may have changed while blocks run: makes room for it. Once writes a line to
        the log if blocks played before there was room. */
    void follow (int latencySamples, double sampleRate);

    LatencyDelay delay;

private:
    LaneBuffer dry;
    StageFader fader;
    compressor::OnOffRamp ramp; // of the block between begin and end
    bool shortfallReported = false;
};

} // namespace wrenamp
