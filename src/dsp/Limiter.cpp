#include "dsp/Limiter.h"

#include "dsp/BadSamples.h"
#include "dsp/Decibels.h"
#include "dsp/Smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace wrenamp::limiter
{

namespace
{
float usable (float sample) noexcept
{
    return std::isfinite (sample) ? std::clamp (sample, -1e6f, 1e6f) : 0.0f;
}

void write (float* reading, int at, double value) noexcept
{
    if (reading != nullptr)
        reading[at] = static_cast<float> (value);
}

double withoutResidue (double reductionDb) noexcept
{
    return std::isfinite (reductionDb) && std::abs (reductionDb) >= 1e-15 ? reductionDb : 0.0;
}
} // namespace

bool Limiter::prepare (double sampleRate, int numChannels, int maximumSamples)
{
    prepared = false;
    const auto longestLookAhead = std::ceil (0.02 * sampleRate);
    if (! (sampleRate > 0.0 && sampleRate <= 3000000.0) || numChannels > largestChannelCount || longestLookAhead <= 1.0)
        return false;

    rate = sampleRate;
    preparedChannels = std::max (numChannels, 2);
    if (! oversampler.design (oversampling, preparedChannels, tapsPerPhase))
        return false;

    largestChunk = std::clamp (maximumSamples, 1, 1048576);
    const auto chunk = static_cast<size_t> (largestChunk) * oversampling;
    upsampled.assign (static_cast<size_t> (preparedChannels), std::vector<float> (chunk));
    upsampledPointers.clear();
    for (auto& channel : upsampled)
        upsampledPointers.push_back (channel.data());
    gains.assign (chunk, 1.0f);

    lookAhead = std::clamp (static_cast<int> (std::lround (0.001 * rate)), 2, static_cast<int> (longestLookAhead));
    dsp::prepareLines (lines, preparedChannels, oversampling * lookAhead);
    for (auto& line : lines)
        line.delay = line.maximumDelay;
    peaks.prepare (oversampling * lookAhead + 1);
    lightestReduction.prepare (oversampling * static_cast<int> (std::lround (0.07 * rate)));
    deepestReduction.prepare (oversampling * static_cast<int> (std::lround (0.02 * rate)));

    thresholdDecay = dsp::decayPerSample (0.002, oversampling * rate);
    configure (settings);
    reset();
    prepared = true;
    return true;
}

void Limiter::reset() noexcept
{
    oversampler.reset();
    for (auto& line : lines)
        line.clear();
    peaks.reset();
    restartSlowRelease();
    guard.reset();
    reductionDb = 0.0;
    setThreshold (thresholdTargetDb);
    channelsInUse = 0;
    mayJump = true;
}

void Limiter::restartSlowRelease() noexcept
{
    slowReductionDb = 0.0;
    lightestReduction.reset();
    lightestReduction.push (0.0f); // or the first reduction would pass for one that has lasted
    deepestReduction.reset();
}

void Limiter::configure (const Settings& newSettings) noexcept
{
    if (newSettings.adaptive && ! settings.adaptive)
        restartSlowRelease();
    else if (settings.adaptive && ! newSettings.adaptive)
        reductionDb = std::min (reductionDb, slowReductionDb);
    settings = newSettings;

    const auto decayFor = [this] (double releaseMs)
    {
        const auto upsampledRate = oversampling * rate;
        return dsp::decayPerSample (std::max (releaseMs * 0.001, 32.0 / upsampledRate), upsampledRate);
    };
    releaseDecay = decayFor (dsp::finiteOr (settings.releaseMs, 100.0));
    slowReleaseDecay = decayFor (dsp::finiteOr (settings.slowReleaseMs, 200.0));

    thresholdTargetDb = std::clamp (dsp::finiteOr (settings.thresholdDb, -1.0), -200.0, 60.0);
    setThreshold (mayJump ? thresholdTargetDb : std::max (thresholdDb, thresholdTargetDb));
}

void Limiter::setThreshold (double newThresholdDb) noexcept
{
    thresholdDb = newThresholdDb;
    threshold = dsp::dbToGain (thresholdDb);
    if (settings.guard)
        guard.configure (thresholdDb + std::clamp (dsp::finiteOr (settings.guardOffsetDb, 1.0), 0.0, 12.0),
                         std::clamp (dsp::finiteOr (settings.guardKnee, 0.0), 0.0, 1.0));
}

void Limiter::glideThreshold (int numSteps) noexcept
{
    for (int step = 0; step < numSteps && thresholdDb > thresholdTargetDb; ++step)
    {
        const auto distance = (thresholdDb - thresholdTargetDb) * thresholdDecay;
        setThreshold (distance < 1e-9 ? thresholdTargetDb : thresholdTargetDb + distance);
    }
}

double Limiter::getGainReductionDb() const noexcept
{
    return settings.adaptive ? std::min (reductionDb, slowReductionDb) : reductionDb;
}

void Limiter::process (float* const* channels, int numChannels, int numSamples) noexcept
{
    process (channels, numChannels, numSamples, {});
}

void Limiter::process (float* const* channels, int numChannels, int numSamples, const Readings& readings) noexcept
{
    const auto readingsWanted =
        readings.gainReductionDb != nullptr || readings.peak != nullptr || readings.guardReductionDb != nullptr;
    if (! prepared || numChannels < 0 || numChannels > preparedChannels || numSamples < 1
        || (readingsWanted && numSamples > readings.capacity / oversampling))
        return;

    if (channelsInUse != 0 && numChannels != channelsInUse)
        reset();
    channelsInUse = numChannels;
    mayJump = false;
    if (numChannels == 0)
    {
        glideThreshold (oversampling * numSamples);
        return;
    }

    for (int from = 0; from < numSamples; from += largestChunk)
    {
        const auto chunk = std::min (largestChunk, numSamples - from);
        upsample (channels, numChannels, from, chunk);
        findGains (numChannels, oversampling * chunk, oversampling * from, readings);
        applyGains (channels, numChannels, from, chunk);
    }
    reductionDb = withoutResidue (reductionDb);
    slowReductionDb = withoutResidue (slowReductionDb);
}

void Limiter::upsample (float* const* channels, int numChannels, int from, int numSamples) noexcept
{
    std::array<const float*, largestChannelCount> inputs {};
    for (int channel = 0; channel < numChannels; ++channel)
    {
        auto* samples = channels[channel] + from;
        std::transform (samples, samples + numSamples, samples, usable);
        inputs[static_cast<size_t> (channel)] = samples;
    }
    oversampler.upsample (inputs.data(), numChannels, numSamples, upsampledPointers.data());

    std::fill_n (gains.begin(), oversampling * numSamples, 0.0f);
    for (int channel = 0; channel < numChannels; ++channel)
    {
        const auto* samples = upsampledPointers[static_cast<size_t> (channel)];
        for (int i = 0; i < oversampling * numSamples; ++i)
            gains[static_cast<size_t> (i)] = std::max (gains[static_cast<size_t> (i)], std::abs (samples[i]));
    }
}

void Limiter::applyGains (float* const* channels, int numChannels, int from, int numSamples) noexcept
{
    std::array<float*, largestChannelCount> outputs {};
    for (int channel = 0; channel < numChannels; ++channel)
    {
        auto& line = lines[static_cast<size_t> (channel)];
        auto* samples = upsampledPointers[static_cast<size_t> (channel)];
        for (int i = 0; i < oversampling * numSamples; ++i)
            samples[i] = line.push (samples[i]) * gains[static_cast<size_t> (i)];
        outputs[static_cast<size_t> (channel)] = channels[channel] + from;
    }
    oversampler.downsample (upsampledPointers.data(), numChannels, numSamples, outputs.data());
}

void Limiter::findGains (int numChannels, int numSamples, int readingsFrom, const Readings& readings) noexcept
{
    for (int i = 0; i < numSamples; ++i)
    {
        glideThreshold (1);
        double peak = gains[static_cast<size_t> (i)];
        write (readings.peak, readingsFrom + i, peak);

        auto guardGain = 1.0;
        if (settings.guard)
        {
            guardGain = guard.gainFor (peak);
            peak *= guardGain;
            for (int channel = 0; channel < numChannels && guardGain < 1.0; ++channel)
                upsampledPointers[static_cast<size_t> (channel)][i] *= static_cast<float> (guardGain);
        }
        write (readings.guardReductionDb, readingsFrom + i, guardGain < 1.0 ? dsp::gainToDb (guardGain) : 0.0);

        const auto db = nextReduction (static_cast<float> (peak));
        write (readings.gainReductionDb, readingsFrom + i, db);
        constexpr auto inaudibleDb = -1e-7; // a gain that a float rounds to 1
        gains[static_cast<size_t> (i)] = db > inaudibleDb ? 1.0f : static_cast<float> (dsp::dbToGain (db));
    }
}

double Limiter::nextReduction (float peak) noexcept
{
    const double loudest = peaks.push (peak);
    const auto needed = loudest > threshold ? thresholdDb - dsp::gainToDb (loudest) : 0.0;
    reductionDb = std::min (reductionDb * releaseDecay, needed);
    if (! settings.adaptive)
        return reductionDb;

    // Only a reduction that never let go within the first window counts, and it is held for the second.
    const auto lasting = lightestReduction.push (static_cast<float> (reductionDb));
    const double held = -deepestReduction.push (-lasting);
    slowReductionDb = std::min (slowReductionDb * slowReleaseDecay, held);
    return std::min (reductionDb, slowReductionDb);
}

} // namespace wrenamp::limiter
