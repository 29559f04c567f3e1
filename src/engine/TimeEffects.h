#pragma once

#include "dsp/Delay.h"
#include "dsp/Reverb.h"
#include "dsp/RollingSpectrumTap.h"
#include "engine/ChainSettings.h"
#include "engine/Lanes.h"
#include "engine/StageClock.h"

namespace wrenamp
{

/** Delay and reverb in the chain. Each has its place before or behind the cabinet. */
class TimeEffects
{
public:
    enum class Place
    {
        beforeCab,
        afterCab
    };

    void prepare (double sampleRate, int maximumSamples, int numLanes);

    /** To be called at both places of each block. */
    void process (const Lanes& block, const ChainSettings& settings, Place here, StageClock& clock) noexcept;

    /** How long the echoes and the room still sound. Any thread. */
    double getTailSeconds() const noexcept { return delay.getTailSeconds() + reverb.getTailSeconds(); }

    const delay::Delay& getDelay() const noexcept { return delay; }

    /** What goes into the reverb and what it adds, for its picture. */
    SpectrumTap reverbInput, reverbTail;

private:
    static delay::Settings delaySettings (const ChainSettings&) noexcept;
    static reverb::Settings reverbSettings (const ChainSettings&) noexcept;

    delay::Delay delay;
    reverb::Reverb reverb;
    double rate = 48000.0;
    bool delayReady = false;
    bool reverbReady = false;
};

} // namespace wrenamp
