#include "engine/TimeEffects.h"

namespace wrenamp
{

void TimeEffects::prepare (double sampleRate, int maximumSamples, int numLanes)
{
    rate = sampleRate;
    delayReady = delay.prepare (rate, numLanes);
    reverbReady = reverb.prepare (rate, numLanes, maximumSamples);
    if (! delayReady || ! reverbReady)
        juce::Logger::writeToLog ("WrenAmp: no delay or reverb at " + juce::String (rate) + " Hz");

    reverbInput.resetPositions();
    reverbTail.resetPositions();
}

delay::Settings TimeEffects::delaySettings (const ChainSettings& chain) noexcept
{
    delay::Settings settings;
    settings.enabled = chain.delayEnabled;
    settings.mix = chain.delayMix;
    settings.repeats = chain.delayRepeats;
    settings.dark = chain.delayDark;
    settings.offsetMs = chain.delayOffsetMs;
    settings.synced = chain.delaySync;
    settings.division = chain.delayDivision;
    settings.followsHost = chain.delayHostTempo;
    settings.hostBpm = chain.hostBpm;
    settings.bpm = chain.delayBpm;
    settings.timeMs = chain.delayTimeMs;
    return settings;
}

reverb::Settings TimeEffects::reverbSettings (const ChainSettings& chain) noexcept
{
    return { chain.reverbEnabled, chain.reverbType,       chain.reverbMix,
             chain.reverbDecay,   chain.reverbPredelayMs, chain.reverbLowCutHz };
}

void TimeEffects::process (const Lanes& block, const ChainSettings& settings, Place here, StageClock& clock) noexcept
{
    const auto after = here == Place::afterCab;
    if (delayReady && settings.delayAfterCab == after)
    {
        const auto timer = clock.measure (LoadMeter::delay);
        delay.process (block.channels, block.count, block.numSamples, delaySettings (settings));
    }

    if (reverbReady && settings.reverbAfterCab == after)
    {
        const auto timer = clock.measure (LoadMeter::reverb);
        feed (reverbInput, block, quickSpectrum, rate);
        reverb.process (block.channels, block.count, block.numSamples, reverbSettings (settings));

        const auto wet = reverb.getWet();
        reverbTail.append (wet.data(), static_cast<int> (wet.size()));
        reverbTail.publishWhenDue (quickSpectrum, rate);
    }
}

} // namespace wrenamp
