#include "engine/AmpSection.h"

#include "dsp/Smoothing.h"

namespace wrenamp
{
namespace
{

/** Brings the tone controls nearer to where they are to stand: a filter that jumps clicks. */
eq::Settings glide (eq::Settings now, const eq::Settings& wanted, double share) noexcept
{
    const auto follow = [share] (double value, double target)
    {
        const auto next = dsp::glideTowards (value, target, share);
        return std::abs (next - target) < 1.0e-3 * std::max (1.0, std::abs (target)) ? target : next;
    };

    auto next = wanted;
    next.lowShelfDb = follow (now.lowShelfDb, wanted.lowShelfDb);
    next.lowShelfHz = follow (now.lowShelfHz, wanted.lowShelfHz);
    next.highShelfDb = follow (now.highShelfDb, wanted.highShelfDb);
    next.highShelfHz = follow (now.highShelfHz, wanted.highShelfHz);
    next.highPassHz = follow (now.highPassHz, wanted.highPassHz);
    next.lowPassHz = follow (now.lowPassHz, wanted.lowPassHz);
    for (std::size_t i = 0; i < next.bands.size(); ++i)
    {
        next.bands[i].gainDb = follow (now.bands[i].gainDb, wanted.bands[i].gainDb);
        next.bands[i].centreHz = follow (now.bands[i].centreHz, wanted.bands[i].centreHz);
        next.bands[i].q = follow (now.bands[i].q, wanted.bands[i].q);
    }
    return next;
}

} // namespace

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
    gainBefore.prepare (sampleRate, 1.0 / 30.0); // as often as the knob is read, so that a turn has no steps
    gainAfter.prepare (sampleRate);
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
        crossfade (bypassed, block, ramp);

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
    equalise (block);
}

void AmpSection::equalise (const Lanes& block) noexcept
{
    const auto wanted = eq::snapshotSettings (
        parameters, bass, deviceShapesTone.load (std::memory_order_relaxed), equaliser.getSettings());

    constexpr auto part = 32;
    const auto share = dsp::sharePerSample (0.01 / part, rate);
    const auto play = [this] (const Lanes& samples)
    { equaliser.process (samples.channels, samples.count, samples.numSamples); };

    if (wanted == equaliser.getSettings())
        return play (block);

    block.inParts (part,
                   [&] (const Lanes& samples)
                   {
                       equaliser.update (glide (equaliser.getSettings(), wanted, share));
                       play (samples);
                   });
}

} // namespace wrenamp
