#include "engine/CabSection.h"

#include "dsp/Smoothing.h"

namespace wrenamp
{
namespace
{

/** A guitar has no mix: it hears the cabinet alone. */
float directShareOf (const Product& product, const ChainSettings& settings) noexcept
{
    return product.isBass() ? std::clamp ((100.0f - settings.cab.mix) / 100.0f, 0.0f, 1.0f) : 0.0f;
}

} // namespace

void CabSection::prepare (double sampleRate, int maximumSamples, int numLanes, const ChainSettings& settings)
{
    if (! convolver.prepare (sampleRate, numLanes, maximumSamples))
        juce::Logger::writeToLog ("WrenAmp: no cabinet at " + juce::String (sampleRate) + " Hz");

    rate = sampleRate;
    dry.prepare (maximumSamples);
    power.prepare (sampleRate, maximumSamples, settings.stages.isEnabled (Stage::cabIr));
    audible.prepare (sampleRate);
    tailGain = nextTailGain = 1.0f;
    directShare = directShareOf (product, settings);
    directStep = static_cast<float> (1.0 / (0.015 * sampleRate));
}

/** Only what was in the cabinet before the gain moved is heard with another level. */
void CabSection::applyTailGain (const Lanes& block, bool inverse) const noexcept
{
    if (tailGain == 1.0f)
        return;

    const auto step = (nextTailGain - tailGain) / static_cast<float> (block.numSamples);
    for (int i = 0; i < block.numSamples; ++i)
    {
        const auto gain = tailGain + static_cast<float> (i) * step;
        for (int lane = 0; lane < block.count; ++lane)
            block[lane][i] *= inverse ? 1.0f / gain : gain;
    }
}

void CabSection::process (const Lanes& block, const ChainTurn& turn) noexcept
{
    if (tailGain != 1.0f)
    {
        // Slow enough for the cabinet to ring out meanwhile.
        const auto seconds = std::max (0.05, convolver.getLengthSeconds() / 3.0);
        nextTailGain = std::pow (tailGain, static_cast<float> (std::exp (-block.numSamples / (seconds * rate))));
        if (std::abs (nextTailGain - 1.0f) < 1.0e-4f)
            nextTailGain = 1.0f;
    }
    applyTailGain (block, true);

    if (power.begin (block, turn.settings.stages.isEnabled (Stage::cabIr)))
        play (block, turn);
    else
        convolver.drainTail (block.numSamples);
    power.end (block);
    applyTailGain (block, false);
    tailGain = nextTailGain;

    auto& meters = turn.meters;
    feed (meters.afterCab, block, quickSpectrum, rate);
    if (meters.stageLevelsWanted.load (std::memory_order_relaxed))
        meters.cabDb.store (levelDb (peakOf (block[0], block.numSamples)), std::memory_order_relaxed);
}

void CabSection::play (const Lanes& block, const ChainTurn& turn) noexcept
{
    feed (turn.meters.beforeCab, block, quickSpectrum, rate);

    const auto wantedShare = directShareOf (product, turn.settings);
    const auto mixed = wantedShare > 0.0f || directShare > 0.0f;
    const auto direct = mixed ? dry.copyOf (block) : dry.like (block);

    convolver.process (block.channels, block.count, block.numSamples, true, block.pace);
    if (mixed)
        addDirect (direct, block, wantedShare);
    // Better nothing than the bare amplifier. What still rings must not tick.
    audible.process ({ block.channels, block.count, block.numSamples }, turn.settings.cab.isMissing ? 0.0f : 1.0f);
}

void CabSection::addDirect (const Lanes& direct, const Lanes& block, float wantedShare) noexcept
{
    for (int i = 0; i < block.numSamples; ++i)
    {
        directShare = dsp::moveTowards (directShare, wantedShare, directStep);
        for (int lane = 0; lane < block.count; ++lane)
            block[lane][i] += directShare * (direct[lane][i] - block[lane][i]);
    }
}

} // namespace wrenamp
