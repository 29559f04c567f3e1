#include "engine/AmpSection.h"

namespace wrenamp
{

void AmpSection::prepare (double sampleRate, int maximumSamples, int numChannels, const ChainSettings& settings)
{
    rate = sampleRate;
    captures.rig.prepare (sampleRate, maximumSamples, numChannels);

    equaliser.prepare (sampleRate, numChannels);
    equaliser.designCurve (settings.equaliser, true);

    input.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
    constexpr auto settlingSeconds = 0.02; // the captures settle for at least this long before they fade in
    const auto longestLatency = std::max (maximumSamples, captures.rig.latencySamples());
    power.prepare (sampleRate, maximumSamples, settings.stages.isEnabled (Stage::amp), longestLatency, settlingSeconds);
    inputGain.prepare (sampleRate, 1.0 / 30.0); // the interval at which the knob is read, to avoid steps
    for (auto& gain : sideOutputGains)
        gain.reset (sampleRate, 0.01);
    mix = captures.rig.getMix();
}

int AmpSection::updateLatency()
{
    const auto latency = captures.rig.latencySamples();
    power.extendDelay (latency);
    return latency;
}

void AmpSection::process (const AudioBlock& block, const BlockContext& context) noexcept
{
    auto& meters = context.meters;
    if (! power.begin (block, context.settings.stages.isEnabled (Stage::amp), captures.rig.latencySamples()))
    {
        ringOut (block, context.clock);
        power.end (block);
        meters.ampDb.store (silenceDb, std::memory_order_relaxed);
        return;
    }

    play (block, context);
    power.end (block);

    feed (meters.afterEqualiser, block, meters.equaliserOrder.load (std::memory_order_relaxed), rate);
    if (meters.stageLevelsWanted.load (std::memory_order_relaxed))
        meters.ampDb.store (levelDb (peakOf (block[0], block.numSamples)), std::memory_order_relaxed);
}

void AmpSection::play (AudioBlock block, const BlockContext& context) noexcept
{
    const auto& [settings, clock, meters] = context;
    {
        const auto timer = clock.measure (Stage::amp);
        juce::FloatVectorOperations::copy (input.data(), block[0], block.numSamples);

        if (! captures.rig.isAudible())
            block.pace = dsp::Pace::jump; // after silence the gains need no ramp

        inputGain.process (block, settings.amp.inputGain);
        captures.rig.levelCompensation.store (settings.amp.levelsCaptures, std::memory_order_relaxed);
        captures.rig.process (
            block.channels, block.numChannels, block.numSamples, block.pace, settings.amp.nextInputGain);
        applySideOutputGains (block, settings.amp.sideOutputGains);

        meters.transferScope.write (input.data(), block[0], block.numSamples);
        meters.levelHistory.write (input.data(), block[0], block.numSamples);
    }

    const auto timer = clock.measure (LoadMeter::ampEq);
    feed (meters.beforeEqualiser, block, meters.equaliserOrder.load (std::memory_order_relaxed), rate);
    equaliser.update (settings.equaliser, block.pace == dsp::Pace::jump);
    equaliser.process (block.channels, block.numChannels, block.numSamples);
}

/** Lets the tails of the captures and the equaliser die away while the amplifier is off, so that no old notes are heard
    when it is switched on again. */
void AmpSection::ringOut (const AudioBlock& block, StageClock& clock) noexcept
{
    const auto timer = clock.measure (Stage::amp);
    const auto& chunksWarmingUp = captures.rig.getStatus().chunksWarmingUp;
    const auto before = chunksWarmingUp.load (std::memory_order_relaxed);

    // Without channels, the captures are processed only until their tails have ended. But a new capture needs silent
    // channels to warm up.
    const auto silence = block.first (isWarmingUp ? block.numChannels : 0);
    for (int channel = 0; channel < silence.numChannels; ++channel)
        juce::FloatVectorOperations::clear (silence[channel], silence.numSamples);
    captures.rig.process (silence.channels, silence.numChannels, silence.numSamples, silence.pace);
    isWarmingUp = chunksWarmingUp.load (std::memory_order_relaxed) != before;

    equaliser.process (block.channels, 0, block.numSamples);
}

/** Applies the make-up gains of the captures on the two sides of the rig player, in proportion to their current mix. */
void AmpSection::applySideOutputGains (const AudioBlock& block, const std::array<float, 2>& gains) noexcept
{
    const auto mixBefore = std::exchange (mix, captures.rig.getMix());
    const std::array<float, 2> weights { 1.0f - mixBefore, mixBefore };
    for (std::size_t side = 0; side < 2; ++side)
    {
        // A new capture is loaded on the inaudible side, so its gain may jump.
        if (weights[side] == 0.0f || block.pace == dsp::Pace::jump)
            sideOutputGains[side].setCurrentAndTargetValue (gains[side]);
        else
            sideOutputGains[side].setTargetValue (gains[side]);
    }

    const auto steady = ! sideOutputGains[0].isSmoothing() && ! sideOutputGains[1].isSmoothing();
    if (steady && sideOutputGains[0].getTargetValue() == 1.0f && sideOutputGains[1].getTargetValue() == 1.0f)
        return;

    const auto step = (mix - mixBefore) / static_cast<float> (block.numSamples);
    for (int i = 0; i < block.numSamples; ++i)
    {
        const auto first = sideOutputGains[0].getNextValue(), second = sideOutputGains[1].getNextValue();
        const auto gain = first + (mixBefore + static_cast<float> (i) * step) * (second - first);
        for (int channel = 0; channel < block.numChannels; ++channel)
            block[channel][i] *= gain;
    }
}

} // namespace wrenamp
