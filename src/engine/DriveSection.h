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
    void prepare (double sampleRate, int maximumSamples, bool on);

    void process (const Lanes& block, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept;

    /** Instead of process, while the pedal is out of the chain. */
    void rest() noexcept;

private:
    std::array<drive::Drive, Lanes::most> drives;
    LatencyDelay dryDelay;
    LaneBuffer dry;
    StageFader fader;
    double rate = 48000.0;
    int lanesInUse = 0; // 0: what the circuits remember is out of date
    bool resting = true;
};

} // namespace wrenamp
