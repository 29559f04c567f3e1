#include "dsp/Delay.h"

#include "dsp/BadSamples.h"
#include "dsp/Smoothing.h"
#include "tables/Options.h"

#include <algorithm>
#include <cmath>

namespace wrenamp::delay
{

namespace
{
constexpr auto longestTimeMs = 6100.0; // a whole bar at 40 beats per minute, and a little more
constexpr auto longestOffsetMs = 31.0;

double timeOf (const Settings& settings) noexcept
{
    if (! settings.synced)
        return settings.timeMs;

    constexpr auto last = static_cast<int> (delayDivisionQuarters.size()) - 1;
    const auto quarters = delayDivisionQuarters[static_cast<size_t> (std::clamp (settings.division, 0, last))];
    const auto bpm = settings.followsHost && settings.hostBpm > 0.0 ? settings.hostBpm : settings.bpm;
    return quarters * 60000.0 / bpm;
}

/** Until the echoes have fallen by 60 dB. */
double tailOf (double timeSeconds, double feedback) noexcept
{
    if (feedback <= 0.0)
        return timeSeconds;
    if (feedback >= 1.0)
        return 1e6; // they never do

    return timeSeconds * (std::log (0.001) / std::log (feedback) + 1.0);
}

float saturate (float x) noexcept
{
    return 0.8333333f * std::tanh (1.2f * x);
}
} // namespace

void Delay::Lane::clear() noexcept
{
    loop.clear();
    offsetLine.clear();
    tone = 0.0f;
    offset = 0.0;
    inUse = false;
}

bool Delay::prepare (double sampleRate, int numChannels)
{
    lanes.clear();
    if (numChannels < 1 || numChannels > 2 || ! (sampleRate >= 1000.0 && sampleRate <= 768000.0))
        return false;

    rate = sampleRate;
    lanes.resize (static_cast<size_t> (numChannels));
    for (auto& lane : lanes)
    {
        lane.loop.prepare (longestTimeMs * 0.001 * rate);
        lane.offsetLine.prepare (longestOffsetMs * 0.001 * rate);
    }

    timeShare = dsp::sharePerSample (0.15, rate);
    offsetShare = dsp::sharePerSample (0.03, rate);
    gainStep = static_cast<float> (dsp::stepPerSample (0.005, rate));
    controlStep = static_cast<float> (dsp::stepPerSample (0.02, rate));
    takeSettings (settings);
    reset();
    return true;
}

void Delay::reset() noexcept
{
    for (auto& lane : lanes)
        if (lane.inUse)
            lane.clear();

    started = false;
    heardTimeMs.store (static_cast<float> (timeMs), std::memory_order_relaxed);
    heardOffsetMs.store (static_cast<float> (offsetMs), std::memory_order_relaxed);
}

void Delay::takeSettings (const Settings& newSettings) noexcept
{
    settings = newSettings;
    dsp::takeIfFinite (timeMs, timeOf (settings), 1.0, longestTimeMs);
    dsp::takeIfFinite (offsetMs, settings.offsetMs, -longestOffsetMs, longestOffsetMs);
    dsp::takeIfFinite (feedback, settings.repeats * 0.01, 0.0, 1.0);
    dsp::takeIfFinite (mix, settings.mix * 0.01, 0.0, 1.0);

    dsp::takeIfFinite (toneHz, 16000.0 * std::pow (0.05, settings.dark * 0.01), 1.0, 100000.0); // down to 800 Hz
    toneShare = static_cast<float> (dsp::onePoleShare (toneHz, rate));

    const auto tail = tailOf (timeMs * 0.001, feedback) + std::abs (offsetMs) * 0.001;
    tailSeconds.store (static_cast<float> (tail), std::memory_order_relaxed);
}

double Delay::offsetTarget (size_t lane) const noexcept
{
    return std::max (lane == 0 ? -offsetMs : offsetMs, 0.0) * 0.001 * rate;
}

void Delay::startLanes (size_t numLanes) noexcept
{
    for (size_t i = 0; i < lanes.size(); ++i)
    {
        auto& lane = lanes[i];
        if (i >= numLanes && lane.inUse)
            lane.clear();
        if (i < numLanes && ! lane.inUse)
        {
            lane.offset = offsetTarget (i);
            lane.inUse = true;
        }
    }
}

float Delay::echo (Lane& lane, float input) const noexcept
{
    // The sample that belongs to now has not been written yet.
    const auto repeat = lane.loop.read (delay - 1.0);
    const auto feed = dsp::isFinite (input) ? input * inputGain : 0.0f;
    lane.tone = dsp::withoutDenormals (lane.tone + (repeat * heardFeedback + feed - lane.tone) * toneShare);

    lane.loop.push (saturate (lane.tone));
    lane.offsetLine.push (repeat);
    return lane.offsetLine.read (lane.offset);
}

void Delay::process (float* const* channels, int numChannels, int numSamples, const Settings& newSettings) noexcept
{
    const auto numLanes = static_cast<size_t> (std::max (numChannels, 0));
    if (lanes.empty() || numLanes > lanes.size() || numSamples < 1)
        return;

    if (newSettings != settings)
        takeSettings (newSettings);

    const auto delayTarget = timeMs * 0.001 * rate;
    const auto inputGainTarget = settings.enabled ? 1.0f : 0.0f;
    if (! started)
    {
        delay = delayTarget;
        inputGain = inputGainTarget;
        heardMix = mix;
        heardFeedback = feedback;
        started = true;
    }
    startLanes (numLanes);

    auto peak = 0.0f;
    for (int i = 0; i < numSamples; ++i)
    {
        delay = dsp::glideTowards (delay, delayTarget, timeShare);
        inputGain = dsp::moveTowards (inputGain, inputGainTarget, gainStep);
        heardMix = dsp::moveTowards (heardMix, mix, controlStep);
        heardFeedback = dsp::moveTowards (heardFeedback, feedback, controlStep);
        for (size_t channel = 0; channel < numLanes; ++channel)
        {
            auto& lane = lanes[channel];
            auto& sample = channels[channel][i];
            if (channel == 0 && dsp::isFinite (sample))
                peak = std::max (peak, std::abs (sample));

            lane.offset = dsp::glideTowards (lane.offset, offsetTarget (channel), offsetShare);
            sample += heardMix * echo (lane, sample);
        }
    }
    inputPeak.store (peak, std::memory_order_relaxed);
    publishTimes();

    if (std::any_of (lanes.begin(), lanes.end(), [] (const Lane& lane) { return ! std::isfinite (lane.tone); }))
        reset();
}

void Delay::publishTimes() noexcept
{
    const auto left = lanes.front().offset;
    const auto right = lanes.size() > 1 ? lanes[1].offset : 0.0;
    heardTimeMs.store (static_cast<float> (delay / rate * 1000.0), std::memory_order_relaxed);
    heardOffsetMs.store (static_cast<float> ((right - left) / rate * 1000.0), std::memory_order_relaxed);
}

} // namespace wrenamp::delay
