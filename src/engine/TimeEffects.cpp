#include "engine/TimeEffects.h"

namespace wrenamp
{
namespace
{

chorus::Settings chorusSettings (const ChainSettings& chain) noexcept
{
    const auto amount = chain.chorusEnabled ? std::clamp (chain.chorus, 0.0f, 1.0f) : 0.0f;
    return { .mix = amount,
             .depthMs = 3.0f * amount,
             .delayMs = 8.0f,
             .rateHz = chain.chorusRateHz,
             .crossoverHz = chain.chorusCrossoverHz };
}

phaser::Settings phaserSettings (const ChainSettings& chain) noexcept
{
    return { chain.phaserEnabled, chain.phaserMix,      chain.phaserRateHz,
             chain.phaserDepth,   chain.phaserFeedback, chain.phaserSixStages };
}

delay::Settings delaySettings (const ChainSettings& chain) noexcept
{
    return { .enabled = chain.delayEnabled,
             .mix = chain.delayMix,
             .repeats = chain.delayRepeats,
             .dark = chain.delayDark,
             .offsetMs = chain.delayOffsetMs,
             .synced = chain.delaySync,
             .division = chain.delayDivision,
             .followsHost = chain.delayHostTempo,
             .hostBpm = chain.hostBpm,
             .bpm = chain.delayBpm,
             .timeMs = chain.delayTimeMs };
}

reverb::Settings reverbSettings (const ChainSettings& chain) noexcept
{
    return { chain.reverbEnabled, chain.reverbType,       chain.reverbMix,
             chain.reverbDecay,   chain.reverbPredelayMs, chain.reverbLowCutHz };
}

} // namespace

void TimeEffects::Side::prepare (double sampleRate, bool afterCab) noexcept
{
    isAfter = afterCab;
    heard = 1.0f;
    fader.prepare (sampleRate, true);
}

template <typename Effect>
void TimeEffects::Side::process (
    const Lanes& block, const LaneBuffer& spare, bool wantsAfterCab, Place here, Effect&& effect) noexcept
{
    // Only between two blocks, or the effect would run twice in one or not at all.
    if (here == Place::beforeCab && heard == 0.0f)
        isAfter = wantsAfterCab;
    if (isAfter != (here == Place::afterCab))
        return;

    const auto ramp = fader.next (isAfter == wantsAfterCab, block.numSamples);
    heard = ramp.end;
    if (! ramp.ramping && heard == 1.0f)
        return effect();

    const auto dry = spare.copyOf (block);
    effect();
    crossfade (dry, block, ramp);
}

void TimeEffects::prepare (double sampleRate, int maximumSamples, int numLanes, const ChainSettings& settings)
{
    rate = sampleRate;
    chorusReady = chorus.prepare (rate, numLanes);
    phaser.prepare (rate);
    delayReady = delay.prepare (rate, numLanes);
    reverbReady = reverb.prepare (rate, numLanes, maximumSamples);
    if (! chorusReady || ! delayReady || ! reverbReady)
        juce::Logger::writeToLog ("WrenAmp: not all effects work at " + juce::String (rate) + " Hz");

    delaySlot.prepare (rate, maximumSamples);
    reverbSlot.prepare (rate, maximumSamples);
    phaserSide.prepare (rate, settings.phaserAfterCab);
    delaySide.prepare (rate, settings.delayAfterCab);
    reverbSide.prepare (rate, settings.reverbAfterCab);
    spare.prepare (maximumSamples);

    reverbInput.resetPositions();
    reverbTail.resetPositions();
}

void TimeEffects::process (const Lanes& block, const ChainSettings& settings, Place here, StageClock& clock) noexcept
{
    if (product.isBass() && here == Place::beforeCab && chorusReady)
    {
        const auto timer = clock.measure (LoadMeter::chorus);
        chorus.process (block.channels, block.count, block.numSamples, chorusSettings (settings));
    }
    if (! product.isBass() && product.hasPhaser)
    {
        const auto timer = clock.measure (LoadMeter::phaser);
        phaserSide.process (
            block,
            spare,
            settings.phaserAfterCab,
            here,
            [&] { phaser.process (block.channels, block.count, block.numSamples, phaserSettings (settings)); });
    }
    if (delayReady)
    {
        const auto timer = clock.measure (LoadMeter::delay);
        delaySide.process (block, spare, settings.delayAfterCab, here, [&] { runDelay (block, settings); });
    }
    if (reverbReady)
    {
        const auto timer = clock.measure (LoadMeter::reverb);
        reverbSide.process (block, spare, settings.reverbAfterCab, here, [&] { runReverb (block, settings); });
    }
}

void TimeEffects::runDelay (const Lanes& block, const ChainSettings& settings) noexcept
{
    auto wanted = delaySettings (settings);
    wanted.enabled = wanted.enabled && delaySide.isThere (settings.delayAfterCab);
    if (product.isBass())
        delaySlot.process (delay, wanted, settings.delayPresent, block.channels, block.count, block.numSamples);
    else
        delay.process (block.channels, block.count, block.numSamples, wanted);
}

void TimeEffects::runReverb (const Lanes& block, const ChainSettings& settings) noexcept
{
    feed (reverbInput, block, quickSpectrum, rate);

    auto wanted = reverbSettings (settings);
    wanted.enabled = wanted.enabled && reverbSide.isThere (settings.reverbAfterCab);
    if (product.isBass())
        reverbSlot.process (reverb, wanted, settings.reverbPresent, block.channels, block.count, block.numSamples);
    else
        reverb.process (block.channels, block.count, block.numSamples, wanted);

    const auto wet = reverb.getWet();
    reverbTail.append (wet.data(), static_cast<int> (wet.size()));
    reverbTail.publishWhenDue (quickSpectrum, rate);
}

} // namespace wrenamp
