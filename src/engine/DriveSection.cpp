#include "engine/DriveSection.h"

namespace wrenamp
{
namespace
{

float loudestOf (const Lanes& block) noexcept
{
    auto peak = 0.0f;
    for (int lane = 0; lane < block.count; ++lane)
        peak = std::max (peak, peakOf (block[lane], block.numSamples));
    return peak;
}

} // namespace

void DriveSection::prepare (double sampleRate, int maximumSamples, bool on)
{
    rate = sampleRate;
    for (auto& circuit : drives)
        if (! circuit.prepare (sampleRate))
            jassertfalse; // it then leaves the sound alone

    dryDelay.prepare (drive::Drive::latencySamples);
    dry.prepare (maximumSamples);
    fader.prepare (sampleRate, on);
    lanesInUse = 0;
    resting = ! on;
}

void DriveSection::rest() noexcept
{
    if (resting)
        return;

    fader.prepare (rate, false);
    dryDelay.reset();
    lanesInUse = 0;
    resting = true;
}

void DriveSection::process (const Lanes& block, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept
{
    resting = false;
    raisePeak (meters.drivePeakIn, loudestOf (block));

    const auto delayed = dry.like (block);
    dryDelay.process (block.channels, delayed.channels, block.count, block.numSamples, drive::Drive::latencySamples);

    const auto ramp = fader.next (on, block.numSamples);
    if (! ramp.isAudible())
    {
        for (int lane = 0; lane < block.count; ++lane)
            juce::FloatVectorOperations::copy (block[lane], delayed[lane], block.numSamples);
        lanesInUse = 0;
    }
    else
    {
        if (block.count > lanesInUse)
            for (auto& circuit : drives)
                circuit.reset();
        lanesInUse = block.count;

        for (int lane = 0; lane < block.count; ++lane)
        {
            drives[static_cast<std::size_t> (lane)].process (block[lane], block.numSamples, knobs);
            if (ramp.ramping)
                crossfade (delayed[lane], block[lane], block.numSamples, ramp);
        }
    }

    raisePeak (meters.drivePeakOut, loudestOf (block));
}

} // namespace wrenamp
