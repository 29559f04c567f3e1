#include "engine/CabSection.h"

#include "capture/Ramps.h"
#include "dsp/Smoothing.h"

namespace wrenamp
{
namespace
{

/** Guitar editions have no mix control: the cabinet plays alone. */
float directWeightOf (const Product& product, const ChainSettings& settings) noexcept
{
    return product.isBass() ? std::clamp ((100.0f - settings.cab.mix) / 100.0f, 0.0f, 1.0f) : 0.0f;
}

} // namespace

void CabSection::prepare (double sampleRate, int maximumSamples, int numChannels, const ChainSettings& settings)
{
    if (! convolver.prepare (sampleRate, numChannels, maximumSamples))
        juce::Logger::writeToLog ("WrenAmp: the cabinet does not work at " + juce::String (sampleRate) + " Hz");

    rate = sampleRate;
    dry.prepare (maximumSamples);
    power.prepare (sampleRate, maximumSamples, settings.stages.isEnabled (Stage::cabIr));
    muteGain.prepare (sampleRate);
    tailGain = 1.0f;
    directWeight = directWeightOf (product, settings);
    directStep = static_cast<float> (1.0 / (0.015 * sampleRate));
}

void CabSection::process (const AudioBlock& block, const BlockContext& context) noexcept
{
    if (power.begin (block, context.settings.stages.isEnabled (Stage::cabIr)))
        play (block, context);
    else
        convolver.drainTail (block.numSamples);
    power.end (block);

    auto& meters = context.meters;
    feed (meters.afterCab, block, defaultFftOrder, rate);
    if (meters.stageLevelsWanted.load (std::memory_order_relaxed))
        meters.cabDb.store (levelDb (peakOf (block[0], block.numSamples)), std::memory_order_relaxed);
}

void CabSection::play (const AudioBlock& block, const BlockContext& context) noexcept
{
    feed (context.meters.beforeCab, block, defaultFftOrder, rate);

    const auto targetWeight = directWeightOf (product, context.settings);
    const auto mixed = targetWeight > 0.0f || directWeight > 0.0f;
    const auto direct = mixed ? dry.copyOf (block) : dry.like (block);

    convolve (block);
    if (mixed)
        addDirect (direct, block, targetWeight);
    // Mute while the chosen response is missing: the amplifier would sound harsh without a cabinet.
    muteGain.process (block.gliding(), context.settings.cab.isMissing ? 0.0f : 1.0f);
}

/** Divides the input by `tailGain` and multiplies the output by it, so that only the level of the old tail changes. */
void CabSection::convolve (const AudioBlock& block) noexcept
{
    // `tailGain` returns to 1 so slowly that it is nearly constant over the length of the response.
    const auto glideSeconds = 30.0 * convolver.getLengthSeconds();
    const auto smoothing = std::exp (-block.numSamples / (glideSeconds * rate));
    const auto gain = mossgate::rigplayer::glide (tailGain, 1.0f, smoothing);
    for (int channel = 0; channel < block.numChannels && ! gain.isConstant (1.0f); ++channel)
        for (int i = 0; i < block.numSamples; ++i)
            block[channel][i] /= gain.at (i, block.numSamples);
    convolver.process (block.channels, block.numChannels, block.numSamples, true, block.pace);
    for (int channel = 0; channel < block.numChannels; ++channel)
        applyRamp (block[channel], block.numSamples, gain);
}

void CabSection::addDirect (const AudioBlock& direct, const AudioBlock& block, float targetWeight) noexcept
{
    for (int i = 0; i < block.numSamples; ++i)
    {
        directWeight = dsp::moveTowards (directWeight, targetWeight, directStep);
        for (int channel = 0; channel < block.numChannels; ++channel)
            block[channel][i] += directWeight * (direct[channel][i] - block[channel][i]);
    }
}

} // namespace wrenamp
