#include "engine/CabSection.h"

namespace wrenamp
{

void CabSection::prepare (double sampleRate, int maximumSamples, int numLanes, bool on)
{
    if (! convolver.prepare (sampleRate, numLanes, maximumSamples))
        juce::Logger::writeToLog ("WrenAmp: no cabinet at " + juce::String (sampleRate) + " Hz");

    rate = sampleRate;
    input.resetPositions();
    output.resetPositions();
    dry.prepare (maximumSamples);
    fader.prepare (sampleRate, on);
}

void CabSection::process (const Lanes& block, bool on, ChainMeters& meters) noexcept
{
    const auto ramp = fader.next (on, block.numSamples);
    if (ramp.isAudible())
    {
        feed (input, block, quickSpectrum, rate);
        const auto direct = ramp.ramping ? dry.copyOf (block) : dry.like (block);
        convolver.process (block.channels, block.count, block.numSamples, true);
        audible.process (block, silent.load (std::memory_order_relaxed) ? 0.0f : 1.0f);

        if (ramp.ramping)
            for (int lane = 0; lane < block.count; ++lane)
                crossfade (direct[lane], block[lane], block.numSamples, ramp);
    }
    else
    {
        convolver.drainTail (block.numSamples);
    }

    feed (output, block, quickSpectrum, rate);
    meters.cabDb.store (levelDb (peakOf (block[0], block.numSamples)), std::memory_order_relaxed);
}

} // namespace wrenamp
