#include "engine/AmpSection.h"

namespace wrenamp
{

AmpSection::AmpSection (core::CapturedBlock& capturesToPlay, const eq::Parameters& equaliserParameters, bool isBass)
    : captures (capturesToPlay), parameters (equaliserParameters), bass (isBass)
{
}

void AmpSection::prepare (double sampleRate, int maximumSamples, int numLanes, bool on)
{
    rate = sampleRate;
    captures.rig.prepare (sampleRate, maximumSamples, numLanes);
    wire.delay.prepare (std::max (maximumSamples, latencySamples()));

    equaliser.prepare (sampleRate, numLanes);
    equaliser.designCurve (
        eq::snapshotSettings (parameters, bass, deviceShapesTone.load (std::memory_order_relaxed), {}), true);

    dry.prepare (maximumSamples);
    beforeAmp.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
    fader.prepare (sampleRate, on);
    levelHistory.prepare (sampleRate);
    beforeEqualiser.resetPositions();
    afterEqualiser.resetPositions();
}

void AmpSection::process (const Lanes& block, bool on, StageClock& clock, ChainMeters& meters) noexcept
{
    const auto latency = latencySamples();
    const auto ramp = fader.next (on, block.numSamples);

    if (! ramp.isAudible())
    {
        const auto timer = clock.measure (LoadMeter::amp);
        wire.delay.process (block.channels, block.channels, block.count, block.numSamples, latency);
        meters.ampDb.store (silenceDb, std::memory_order_relaxed);
        return;
    }

    const auto bypassed = dry.like (block);
    wire.delay.process (
        block.channels, ramp.ramping ? bypassed.channels : nullptr, block.count, block.numSamples, latency);

    play (block, clock);

    if (ramp.ramping)
        for (int lane = 0; lane < block.count; ++lane)
            crossfade (bypassed[lane], block[lane], block.numSamples, ramp);

    feed (afterEqualiser, block, spectrumOrder.load (std::memory_order_relaxed), rate);
    meters.ampDb.store (levelDb (peakOf (block[0], block.numSamples)), std::memory_order_relaxed);
}

void AmpSection::play (const Lanes& block, StageClock& clock) noexcept
{
    {
        const auto timer = clock.measure (LoadMeter::amp);
        juce::FloatVectorOperations::copy (beforeAmp.data(), block[0], block.numSamples);

        const auto boost = juce::Decibels::decibelsToGain (inputBoostDb.load (std::memory_order_relaxed));
        gainBefore.process (block, inputGain.load (std::memory_order_relaxed) * boost);
        captures.rig.process (block.channels, block.count, block.numSamples);

        const auto mix = captures.rig.getMix();
        gainAfter.process (block, captures.siteGain (0) + mix * (captures.siteGain (1) - captures.siteGain (0)));

        transferScope.write (beforeAmp.data(), block[0], block.numSamples);
        levelHistory.write (beforeAmp.data(), block[0], block.numSamples);
    }

    const auto timer = clock.measure (LoadMeter::ampEq);
    feed (beforeEqualiser, block, spectrumOrder.load (std::memory_order_relaxed), rate);
    const auto wanted = eq::snapshotSettings (
        parameters, bass, deviceShapesTone.load (std::memory_order_relaxed), equaliser.getSettings());
    equaliser.update (wanted);
    equaliser.process (block.channels, block.count, block.numSamples);
}

} // namespace wrenamp
