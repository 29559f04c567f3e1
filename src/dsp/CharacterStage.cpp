#include "dsp/CharacterStage.h"

#include "dsp/Decibels.h"
#include "dsp/Smoothing.h"

#include <algorithm>
#include <cmath>

namespace wrenamp::compressor
{

namespace
{
constexpr double halfKneeDb = 4.0;
constexpr double largestReductionDb = 60.0;

double softExcess (double overDb) noexcept
{
    if (std::abs (overDb) < halfKneeDb)
        return (overDb + halfKneeDb) * (overDb + halfKneeDb) / (4.0 * halfKneeDb);
    return std::max (overDb, 0.0);
}
} // namespace

void CharacterStage::prepare (double sampleRate)
{
    rate = sampleRate;
    meanSquareShare = dsp::sharePerSample (0.01, rate);
    chargeShare = dsp::sharePerSample (0.8, rate);
    colourShare = dsp::sharePerSample (0.005, rate);
    shaper.prepare (rate);
    start (0.0);
}

void CharacterStage::configure (const Settings& newSettings) noexcept
{
    if (newSettings.harmonics > 0.0 && harmonics == 0.0)
        shaper.reset(); // it did not listen meanwhile

    settings = newSettings;
    attackShare = dsp::sharePerSample (settings.attackMs * 0.001, rate);
    releaseShare = dsp::sharePerSample (settings.releaseMs * 0.001, rate);
    slowReleaseShare = dsp::sharePerSample (settings.slowReleaseMs * 0.001, rate);
    if (settings.darkenedAboveHz > 0.0)
        darkeningShare = dsp::onePoleShare (settings.darkenedAboveHz, rate);
}

void CharacterStage::start (double currentReductionDb) noexcept
{
    reductionDb = currentReductionDb;
    memoryDb = meanSquare = lows = 0.0;
    harmonics = settings.harmonics;
    darkness = darknessTarget();
    shaper.reset();
}

double CharacterStage::darknessTarget() const noexcept
{
    return settings.darkenedAboveHz > 0.0 ? 1.0 : 0.0;
}

double CharacterStage::levelDb (double detected) noexcept
{
    if (! settings.rms)
        return dsp::gainToDb (std::max (std::abs (detected), 1e-7));

    meanSquare += (detected * detected - meanSquare) * meanSquareShare;
    return 0.5 * dsp::gainToDb (std::max (meanSquare, 1e-14));
}

void CharacterStage::follow (double level) noexcept
{
    auto target = 0.0;
    auto loopGain = 1.0; // a feedback loop settles faster than its filter by this factor
    if (settings.feedback)
    {
        const auto over = level - reductionDb - settings.thresholdDb;
        const auto slope = std::clamp ((over + halfKneeDb) / (2.0 * halfKneeDb), 0.0, 1.0);
        target = softExcess (over) * (settings.ratio - 1.0);
        loopGain += (settings.ratio - 1.0) * slope;
    }
    else
    {
        target = softExcess (level - settings.thresholdDb) * (1.0 - 1.0 / settings.ratio);
    }
    target = std::min (target, largestReductionDb);

    if (target > reductionDb)
        reductionDb += (target - reductionDb) * attackShare / loopGain;
    else if (const auto floor = settings.remembers ? std::max (memoryDb, target) : target; floor < reductionDb)
        reductionDb += (floor - reductionDb) * releaseShare / loopGain;

    if (! settings.remembers)
        return;

    if (target >= memoryDb)
        memoryDb += std::max (reductionDb - memoryDb, 0.0) * chargeShare;
    else
        memoryDb += (target - memoryDb) * slowReleaseShare / loopGain;
}

double CharacterStage::colour (double sample) noexcept
{
    const auto strength = std::clamp (reductionDb / 12.0, 0.0, 1.0);
    harmonics = dsp::glideTowards (harmonics, settings.harmonics, colourShare);
    if (harmonics > 0.0)
        sample += shaper.process (sample, harmonics * strength);

    darkness = dsp::glideTowards (darkness, darknessTarget(), colourShare);
    lows = darkness > 0.0 ? lows + (sample - lows) * darkeningShare : sample;
    return sample + darkness * strength * (lows - sample);
}

void CharacterStage::process (const float* detector, float* samples, float* gainDb, int numSamples) noexcept
{
    for (int i = 0; i < numSamples; ++i)
    {
        follow (levelDb (detector[i]));
        gainDb[i] = static_cast<float> (-reductionDb);
        samples[i] = static_cast<float> (colour (samples[i] * dsp::dbToGain (-reductionDb)));
    }

    if (! std::isfinite (reductionDb + memoryDb + meanSquare + lows))
        start (0.0);
}

} // namespace wrenamp::compressor
