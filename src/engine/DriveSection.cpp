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
    channelsInUse = 0;
}

void DriveSection::process (
    const AudioBlock& block, bool present, bool on, const drive::Knobs& knobs, ChainMeters& meters) noexcept
{
    const auto isInChain = presence.begin (block, present);
    if (isInChain)
        raisePeak (meters.drivePeakIn, peakOf (block));

    // Called even while the pedal is out of the chain: the delay line must be full when the pedal returns.
    const auto isAudible = power.begin (block, on && isInChain, drive::Drive::latencySamples);
    const auto channelsToPlay = isAudible ? block.numChannels : 0;
    for (int channel = 0; channel < channelsToPlay; ++channel)
    {
        auto& circuit = drives[static_cast<std::size_t> (channel)];
        if (channel >= channelsInUse)
            circuit.reset();
        if (block.pace == dsp::Pace::jump)
            circuit.forgetKnobs();
        circuit.process (block[channel], block.numSamples, knobs);
    }
    channelsInUse = channelsToPlay;
    power.end (block);

    if (isInChain)
        raisePeak (meters.drivePeakOut, peakOf (block));
    presence.end (block);
}

} // namespace wrenamp
