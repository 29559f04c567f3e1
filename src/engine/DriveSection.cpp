#include "engine/DriveSection.h"

namespace wrenamp
{
namespace
{

constexpr auto settlingSeconds = 0.005; // the circuit's filters hear the start of the sound for 3 ms

} // namespace

void DriveSection::prepare (double sampleRate, int maximumSamples, bool present, bool on)
{
    rate = sampleRate;
    for (auto& circuit : drives)
        if (! circuit.prepare (sampleRate))
            jassertfalse; // it then leaves the sound alone

    dryDelay.prepare (drive::Drive::latencySamples);
    dry.prepare (maximumSamples);
    direct.prepare (maximumSamples);
    presence.prepare (sampleRate, present);
    fader.prepare (sampleRate, on, settlingSeconds);
    lanesInUse = 0;
}

void DriveSection::process (
    const Lanes& block, bool present, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept
{
    const auto place = presence.next (present, block.numSamples);
    if (! place.isAudible())
    {
        // The delay listens on, so that the pedal can come back without a gap.
        dryDelay.process (block.channels, nullptr, block.count, block.numSamples, 0);
        fader.prepare (rate, false, settlingSeconds);
        lanesInUse = 0;
        return;
    }

    const auto around = place.ramping ? direct.copyOf (block) : direct.like (block);
    raisePeak (meters.drivePeakIn, peakOf (block));
    playPedal (block, on, knobs);
    raisePeak (meters.drivePeakOut, peakOf (block));

    if (place.ramping)
        crossfade (around, block, place);
}

void DriveSection::playPedal (const Lanes& block, bool on, const drive::Knobs& knobs) noexcept
{
    const auto delayed = dry.like (block);
    dryDelay.process (block.channels, delayed.channels, block.count, block.numSamples, drive::Drive::latencySamples);

    const auto ramp = fader.next (on, block.numSamples);
    if (! ramp.isAudible())
    {
        for (int lane = 0; lane < block.count; ++lane)
            juce::FloatVectorOperations::copy (block[lane], delayed[lane], block.numSamples);
        lanesInUse = 0;
        return;
    }

    for (int lane = lanesInUse; lane < block.count; ++lane)
        drives[static_cast<std::size_t> (lane)].reset();
    lanesInUse = block.count;

    for (int lane = 0; lane < block.count; ++lane)
        drives[static_cast<std::size_t> (lane)].process (block[lane], block.numSamples, knobs);
    if (ramp.ramping)
        crossfade (delayed, block, ramp);
}

} // namespace wrenamp
