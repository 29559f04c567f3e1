#include "engine/CabSection.h"

#include "dsp/Smoothing.h"

namespace wrenamp
{
namespace
{

float directShareOf (const Product& product, float mixPercent) noexcept
{
    return product.isBass() ? std::clamp ((100.0f - mixPercent) / 100.0f, 0.0f, 1.0f) : 0.0f;
}

} // namespace

void CabSection::prepare (double sampleRate, int maximumSamples, int numLanes, bool on, float mixPercent)
{
    if (! convolver.prepare (sampleRate, numLanes, maximumSamples))
        juce::Logger::writeToLog ("WrenAmp: no cabinet at " + juce::String (sampleRate) + " Hz");

    rate = sampleRate;
    dry.prepare (maximumSamples);
    power.prepare (sampleRate, maximumSamples, on);
    audible.prepare (sampleRate);
    directShare = directShareOf (product, mixPercent);
    directStep = static_cast<float> (1.0 / (0.015 * sampleRate));
}

void CabSection::process (const Lanes& block, bool on, float mixPercent, ChainMeters& meters) noexcept
{
    if (power.begin (block, on))
        play (block, mixPercent, meters);
    else
        convolver.drainTail (block.numSamples);
    power.end (block);

    feed (meters.afterCab, block, quickSpectrum, rate);
    if (meters.stageLevelsWanted.load (std::memory_order_relaxed))
        meters.cabDb.store (levelDb (peakOf (block[0], block.numSamples)), std::memory_order_relaxed);
}

void CabSection::play (const Lanes& block, float mixPercent, ChainMeters& meters) noexcept
{
    feed (meters.beforeCab, block, quickSpectrum, rate);

    const auto wantedShare = directShareOf (product, mixPercent);
    const auto mixed = wantedShare > 0.0f || directShare > 0.0f;
    const auto direct = mixed ? dry.copyOf (block) : dry.like (block);

    convolver.process (block.channels, block.count, block.numSamples, true);
    if (mixed)
        addDirect (direct, block, wantedShare);
    audible.process (block, silent.load (std::memory_order_relaxed) ? 0.0f : 1.0f);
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
