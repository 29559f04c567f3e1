#pragma once

#include "engine/AudioBlock.h"
#include "engine/LatencyDelay.h"

namespace wrenamp
{

/** Switches an effect on and off during playback, without a click:

        if (power.begin (block, isOn))
            effect.process (block);
        else
            effect.reset(); // otherwise old notes would be heard when it is switched on again
        power.end (block);

    Crossfades between the effect's output and the dry signal, which is delayed by the effect's latency. */
class EffectSwitch
{
public:
    /** Call only while audio is stopped. `longestLatency` is in samples; for `settlingSeconds` see StageFader. */
    void prepare (double sampleRate, int maximumSamples, bool on, int longestLatency = 0, double settlingSeconds = 0.0);

    /** Call before the effect. Returns false when the effect is inaudible and need not run. */
    bool begin (const AudioBlock& block, bool on, int latencySamples = 0) noexcept;

    /** Call after the effect. Crossfades the block between the effect's output and the delayed dry signal. */
    void end (const AudioBlock& block) noexcept;

    /** Message thread only, while audio runs. Extends the delay line for an effect whose latency has grown. If the line
        was too short for a block that has already been played, reports that in the log once. */
    void extendDelay (int latencySamples);

private:
    LatencyDelay delay;
    BlockBuffer dry;
    StageFader fader;
    compressor::OnOffRamp ramp; // of the block between begin and end
    double rate = 48000.0;
    bool shortfallReported = false;
};

} // namespace wrenamp
