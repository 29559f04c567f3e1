#pragma once

#include "engine/Lanes.h"
#include "engine/LatencyDelay.h"

namespace wrenamp
{

/** Takes an effect in and out of the sound while it plays, without a click:

        if (power.begin (block, isOn))
            effect.process (block);
        else
            effect.reset(); // or it would come back with the end of an old note
        power.end (block);

    The dry sound comes as late as the effect makes its own, and each fades into the other. */
class EffectSwitch
{
public:
    /** While no block runs. An effect that starts with a tick of its own settles unheard. */
    void prepare (double sampleRate, int maximumSamples, bool on, int longestLatency = 0, double settlingSeconds = 0.0);

    /** In front of the effect. False: nobody hears it, so it may rest. */
    bool begin (const Lanes& block, bool on, int latencySamples = 0) noexcept;

    /** Behind the effect: leaves what is to be heard. */
    void end (const Lanes& block) noexcept;

    /** Message thread, while blocks run: makes room for an effect whose latency has grown. Once writes a line to the
       log if blocks played before there was room. */
    void makeRoomFor (int latencySamples);

private:
    LatencyDelay delay;
    LaneBuffer dry;
    StageFader fader;
    compressor::OnOffRamp ramp; // of the block between begin and end
    double rate = 48000.0;
    bool shortfallReported = false;
};

} // namespace wrenamp
