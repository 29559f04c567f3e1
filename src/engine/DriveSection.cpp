#include "engine/DriveSection.h"

namespace wrenamp
{

void DriveSection::prepare (double sampleRate, int maximumSamples, bool present, bool on)
{
    for (auto& circuit : drives)
        if (! circuit.prepare (sampleRate))
            jassertfalse; // it then leaves the sound alone

    constexpr auto settlingSeconds = 0.005; // the circuit's filters hear the start of the sound for 3 ms
    presence.prepare (sampleRate, maximumSamples, present);
    power.prepare (sampleRate, maximumSamples, on, drive::Drive::latencySamples, settlingSeconds);
    lanesInUse = 0;
}

void DriveSection::process (
    const Lanes& block, bool present, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept
{
    if (! presence.begin (block, present))
    {
        power.rest (block);
        lanesInUse = 0;
        return;
    }

    raisePeak (meters.drivePeakIn, peakOf (block));
    const auto lanesToPlay = power.begin (block, on, drive::Drive::latencySamples) ? block.count : 0;
    for (int lane = 0; lane < lanesToPlay; ++lane)
    {
        auto& circuit = drives[static_cast<std::size_t> (lane)];
        if (lane >= lanesInUse)
            circuit.reset();
        circuit.process (block[lane], block.numSamples, knobs);
    }
    lanesInUse = lanesToPlay;
    power.end (block);
    raisePeak (meters.drivePeakOut, peakOf (block));

    presence.end (block);
}

} // namespace wrenamp
