#include "engine/DriveSection.h"

namespace wrenamp
{

void DriveSection::prepare (double sampleRate, int maximumSamples, bool present, bool on)
{
    for (auto& circuit : drives)
        if (! circuit.prepare (sampleRate))
            jassertfalse; // the drive then passes the signal unchanged

    constexpr auto settlingSeconds = 0.005; // the circuit's start-up transient lasts 3 ms
    presence.prepare (sampleRate, maximumSamples, present);
    power.prepare (sampleRate, maximumSamples, on, drive::Drive::latencySamples, settlingSeconds);
    lanesInUse = 0;
}

void DriveSection::process (
    const Lanes& block, bool present, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept
{
    const auto isInChain = presence.begin (block, present);
    if (isInChain)
        raisePeak (meters.drivePeakIn, peakOf (block));

    // Called even while the pedal is out of the chain: the delay line must be full when the pedal returns.
    const auto isHeard = power.begin (block, on && isInChain, drive::Drive::latencySamples);
    const auto lanesToPlay = isHeard ? block.count : 0;
    for (int lane = 0; lane < lanesToPlay; ++lane)
    {
        auto& circuit = drives[static_cast<std::size_t> (lane)];
        if (lane >= lanesInUse)
            circuit.reset();
        if (block.pace == dsp::Pace::jump)
            circuit.forgetKnobs();
        circuit.process (block[lane], block.numSamples, knobs);
    }
    lanesInUse = lanesToPlay;
    power.end (block);

    if (isInChain)
        raisePeak (meters.drivePeakOut, peakOf (block));
    presence.end (block);
}

} // namespace wrenamp
