#pragma once

#include "dsp/Drive.h"
#include "engine/ChainMeters.h"
#include "engine/EffectSwitch.h"

namespace wrenamp
{

/** The drive pedal in the chain. Its latency is added even while it is switched off, but not while it is out of the
    chain. */
class DriveSection
{
public:
    void prepare (double sampleRate, int maximumSamples, bool present, bool on);

    static int latencySamples (bool present) noexcept { return present ? drive::Drive::latencySamples : 0; }

    void
    process (const AudioBlock& block, bool present, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept;

private:
    std::array<drive::Drive, AudioBlock::maxChannels> drives;
    EffectSwitch presence, power;
    int channelsInUse = 0; // channels that played in the last block; the others are reset before they play again
};

} // namespace wrenamp
