#pragma once

#include "dsp/Drive.h"
#include "engine/ChainMeters.h"
#include "engine/Lanes.h"
#include "engine/LatencyDelay.h"
#include "engine/StageFader.h"

namespace wrenamp
{

/** The drive pedal in the chain. Switched off it still takes its time; taken out of the chain it takes none. */
class DriveSection
{
public:
    void prepare (double sampleRate, int maximumSamples, bool present, bool on);

    void process (const Lanes& block, bool present, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept;

private:
    void playPedal (const Lanes& block, bool on, const drive::Knobs& knobs) noexcept;

    std::array<drive::Drive, Lanes::most> drives;
    LatencyDelay dryDelay;
    LaneBuffer dry, direct;
    StageFader presence, fader;
    double rate = 48000.0;
    int lanesInUse = 0; // 0: what the circuits remember is out of date
};

} // namespace wrenamp
