#include "engine/TimeEffects.h"

namespace wrenamp
{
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

void TimeEffects::process (const Lanes& block,
                           const ChainSettings& settings,
                           const StageSwitches& switches,
                           Place here,
                           StageClock& clock) noexcept
{
    if (product.isBass() && here == Place::beforeCab && chorusReady)
    {
        const auto timer = clock.measure (LoadMeter::chorus);
        chorus.process (block.channels, block.count, block.numSamples, settings.chorus);
    }
    if (switches.isOffered (Stage::phaser))
    {
        const auto timer = clock.measure (LoadMeter::phaser);
        phaserSide.process (block,
                            spare,
                            settings.phaserAfterCab,
                            here,
                            [&] { phaser.process (block.channels, block.count, block.numSamples, settings.phaser); });
    }
    if (delayReady)
    {
        const auto timer = clock.measure (LoadMeter::delay);
        delaySide.process (block, spare, settings.delayAfterCab, here, [&] { runDelay (block, settings, switches); });
    }
    if (reverbReady)
    {
        const auto timer = clock.measure (LoadMeter::reverb);
        reverbSide.process (
            block, spare, settings.reverbAfterCab, here, [&] { runReverb (block, settings, switches); });
    }
}

void TimeEffects::runDelay (const Lanes& block, const ChainSettings& settings, const StageSwitches& switches) noexcept
{
    auto wanted = settings.delay;
    wanted.enabled = wanted.enabled && delaySide.isThere (settings.delayAfterCab);
    if (product.isBass())
        delaySlot.process (
            delay, wanted, switches.isPresent (Stage::delay), block.channels, block.count, block.numSamples);
    else
        delay.process (block.channels, block.count, block.numSamples, wanted);
}

void TimeEffects::runReverb (const Lanes& block, const ChainSettings& settings, const StageSwitches& switches) noexcept
{
    feed (reverbInput, block, quickSpectrum, rate);

    auto wanted = settings.reverb;
    wanted.enabled = wanted.enabled && reverbSide.isThere (settings.reverbAfterCab);
    if (product.isBass())
        reverbSlot.process (
            reverb, wanted, switches.isPresent (Stage::reverb), block.channels, block.count, block.numSamples);
    else
        reverb.process (block.channels, block.count, block.numSamples, wanted);

    const auto wet = reverb.getWet();
    reverbTail.append (wet.data(), static_cast<int> (wet.size()));
    reverbTail.publishWhenDue (quickSpectrum, rate);
}

} // namespace wrenamp
