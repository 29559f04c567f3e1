#include "dsp/Delay.h"

#include "dsp/BadSamples.h"
#include "dsp/BlockMaths.h"
#include "dsp/Smoothing.h"
#include "tables/Options.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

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

    constexpr auto last = static_cast<int> (std::size (delayDivisions)) - 1;
    const auto quarters = delayDivisions[std::clamp (settings.division, 0, last)].quarters;
    const auto bpm = settings.followsHost && settings.hostBpm > 0.0 ? settings.hostBpm : settings.bpm;
    return quarters * 60000.0 / bpm;
}

/** Returns the time in seconds until the echoes have fallen by 60 dB. */
double tailOf (double timeSeconds, double feedback) noexcept
{
    if (feedback <= 0.0)
        return timeSeconds;
    if (feedback >= 1.0)
        return 1e6; // they never fall

    return timeSeconds * (std::log (0.001) / std::log (feedback) + 1.0);
}

constexpr size_t longestPart = 64;
constexpr auto softness = 1.2f; // of the saturation in the loop
} // namespace

void Delay::Lane::clear() noexcept
{
    loop.clear();
    offsetLine.clear();
    tone = 0.0f;
    offset = 0.0;
    inputGain = 0.0f;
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
        lane.offsetLine.prepare (longestOffsetMs * 0.001 * rate + longestPart);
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
    linesGain = 1.0f;
    currentTimeMs.store (static_cast<float> (timeMs), std::memory_order_relaxed);
    currentOffsetMs.store (static_cast<float> (offsetMs), std::memory_order_relaxed);
}

void Delay::jumpTo (const Settings& newSettings, float gain) noexcept
{
    const auto lastTimeMs = timeMs;
    const auto lastMix = mix, lastFeedback = feedback;
    takeSettings (newSettings);
    if (! settings.enabled) // the remaining echoes keep their delay time and do not get longer
    {
        timeMs = lastTimeMs;
        mix = lastMix;
        feedback = std::min (feedback, lastFeedback);
    }
    const auto mixGain = dsp::jumpToMix (currentMix, mix);
    gain *= mixGain;
    if (! started || rests())
        return;

    lastDelay = std::exchange (delay, timeMs * 0.001 * rate);
    lastDelayWeight = 1.0f;
    linesGain *= std::max (gain, 0.001f); // `gain` is 0 if the old mix was 0, but linesGain is also a divisor
    for (size_t i = 0; i < lanes.size(); ++i)
    {
        auto& lane = lanes[i];
        lane.lastOffset = std::exchange (lane.offset, offsetTarget (i));
        lane.tone *= gain;
        lane.inputGain *= mixGain; // the input still contains the end of the old sound
    }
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
    const auto isNew = ! std::exchange (started, true);
    if (isNew)
        finishGlides();
    for (size_t i = 0; i < lanes.size(); ++i)
    {
        auto& lane = lanes[i];
        if (i >= numLanes && lane.inUse)
            lane.clear();
        if (i < numLanes && ! lane.inUse)
        {
            lane.offset = offsetTarget (i);
            lane.inputGain = isNew ? inputGainTarget() : 0.0f; // a lane that is added later fades in
            lane.inUse = true;
        }
    }
}

/** Ends all glides: every control takes its target value. */
void Delay::finishGlides() noexcept
{
    takeSettings (settings);
    delay = timeMs * 0.001 * rate;
    lastDelayWeight = 0.0f;
    currentMix = mix;
    currentFeedback = feedback;
    currentToneShare = toneShare;
    for (size_t i = 0; i < lanes.size(); ++i)
        if (lanes[i].inUse)
            lanes[i].offset = offsetTarget (i);
}

float Delay::echo (Lane& lane, float input) const noexcept
{
    // Minus 1, since the current sample has not been pushed yet.
    auto repeat = lane.loop.read (delay - 1.0);
    if (lastDelayWeight > 0.0f)
        repeat += lastDelayWeight * (lane.loop.read (lastDelay - 1.0) - repeat);
    const auto feed = dsp::isFinite (input) ? input * lane.inputGain : 0.0f;
    const auto back = repeat * linesGain * currentFeedback;
    lane.tone = dsp::withoutDenormals (lane.tone + (back + feed - lane.tone) * currentToneShare);

    lane.loop.push (std::tanh (softness * lane.tone) / (softness * linesGain));
    lane.offsetLine.push (repeat);
    auto late = lane.offsetLine.read (lane.offset);
    if (lastDelayWeight > 0.0f)
        late += lastDelayWeight * (lane.offsetLine.read (lane.lastOffset) - late);
    return linesGain * late;
}

bool Delay::isSteady (size_t numLanes) const noexcept
{
    for (size_t i = 0; i < numLanes; ++i)
        if (lanes[i].offset != offsetTarget (i) || lanes[i].inputGain != inputGainTarget())
            return false;
    return delay == timeMs * 0.001 * rate && lastDelayWeight == 0.0f && currentMix == mix && currentFeedback == feedback
           && currentToneShare == toneShare;
}

/** Does the same as playMoving() while no control glides, but in blocks, which is faster. */
void Delay::playSteady (Lane& lane, float* samples, size_t numSamples) const noexcept
{
    // Parts must not be longer than the delay, since an echo cannot be read before it is written.
    const auto longest = std::min (longestPart, static_cast<size_t> (delay));
    const auto feedbackGain = linesGain * currentFeedback, mixGain = linesGain * currentMix;
    for (size_t count = 0; numSamples > 0; numSamples -= count, samples += count)
    {
        count = std::min (longest, numSamples);
        std::array<float, longestPart + 1> echoes;
        std::array<float, longestPart> fed;
        lane.loop.readBlock (delay - 1.0, echoes.data(), count);
        for (size_t i = 0; i < count; ++i)
            fed[i] = toneShare
                     * (echoes[i] * feedbackGain + (dsp::isFinite (samples[i]) ? samples[i] * lane.inputGain : 0.0f));
        auto tone = lane.tone;
        for (size_t i = 0; i < count; ++i)
        {
            tone = tone * (1.0f - toneShare) + fed[i];
            fed[i] = softness * tone;
        }
        lane.tone = dsp::withoutDenormals (tone);
        dsp::tanhOf (fed.data(), static_cast<int> (count));
        for (size_t i = 0; i < count; ++i)
            fed[i] *= 1.0f / (softness * linesGain);
        lane.loop.push (fed.data(), count);

        lane.offsetLine.push (echoes.data(), count);
        lane.offsetLine.readBlock (lane.offset + static_cast<double> (count - 1), echoes.data(), count);
        for (size_t i = 0; i < count; ++i)
            samples[i] += mixGain * echoes[i];
    }
}

void Delay::playMoving (float* const* channels, size_t numLanes, int numSamples) noexcept
{
    const auto delayTarget = timeMs * 0.001 * rate;
    for (int i = 0; i < numSamples; ++i)
    {
        delay = dsp::glideTowards (delay, delayTarget, timeShare);
        lastDelayWeight = dsp::moveTowards (lastDelayWeight, 0.0f, controlStep);
        currentMix = dsp::moveTowards (currentMix, mix, controlStep);
        currentFeedback = dsp::moveTowards (currentFeedback, feedback, controlStep);
        currentToneShare = dsp::moveTowards (currentToneShare, toneShare, controlStep);
        for (size_t channel = 0; channel < numLanes; ++channel)
        {
            auto& lane = lanes[channel];
            auto& sample = channels[channel][i];
            lane.inputGain = dsp::moveTowards (lane.inputGain, inputGainTarget(), gainStep);
            lane.offset = dsp::glideTowards (lane.offset, offsetTarget (channel), offsetShare);
            sample += currentMix * echo (lane, sample);
        }
    }
}

void Delay::process (float* const* channels, int numChannels, int numSamples, const Settings& newSettings) noexcept
{
    const auto numLanes = static_cast<size_t> (std::max (numChannels, 0));
    if (lanes.empty() || numLanes > lanes.size() || numSamples < 1)
        return;

    if (newSettings.enabled && ! settings.enabled)
        jumpTo (newSettings, 1.0f); // the tail of another preset may still use its own time
    else if (newSettings != settings)
        takeSettings (newSettings);

    auto peak = 0.0f;
    for (int i = 0; i < numSamples && numLanes > 0; ++i)
        peak = std::max (peak, dsp::isFinite (channels[0][i]) ? std::abs (channels[0][i]) : 0.0f);
    inputPeak.store (peak, std::memory_order_relaxed);

    startLanes (numLanes);
    if (rests())
        finishGlides();
    else
        play (channels, numLanes, numSamples);
    publishTimes();
}

/** Returns whether the delay is off and its lines contain only silence, so that there is nothing to process. */
bool Delay::rests() const noexcept
{
    return ! settings.enabled && silentSamples > (longestTimeMs + longestOffsetMs) * 0.001 * rate;
}

void Delay::play (float* const* channels, size_t numLanes, int numSamples) noexcept
{
    // After many jumps in a row linesGain may get extreme: apply it to the stored samples. Not in the block of a jump,
    // which has enough work already.
    if (lastDelayWeight == 0.0f && (linesGain < 1.0e-15f || linesGain > 1.0e15f))
    {
        for (size_t i = 0; i < numLanes; ++i)
            for (auto* line : { &lanes[i].loop, &lanes[i].offsetLine })
                line->scale (linesGain);
        linesGain = 1.0f;
    }

    if (isSteady (numLanes))
        for (size_t i = 0; i < numLanes; ++i)
            playSteady (lanes[i], channels[i], static_cast<size_t> (numSamples));
    else
        playMoving (channels, numLanes, numSamples);

    silentSamples = hasTakenSilence (numSamples) ? silentSamples + numSamples : 0;
    if (std::any_of (lanes.begin(), lanes.end(), [] (const Lane& lane) { return ! std::isfinite (lane.tone); }))
        reset();
}

/** Returns whether the delay is off and the last `numSamples` that its lines received are inaudible. */
bool Delay::hasTakenSilence (int numSamples) const noexcept
{
    if (settings.enabled)
        return false;

    const auto newest = std::min<int> (numSamples, dsp::samplesIn (longestTimeMs * 0.001, rate));
    for (const auto& lane : lanes)
        for (int i = 0; i < newest && lane.inUse; ++i)
            if (std::abs (linesGain * lane.loop.read (i)) > 1e-9f)
                return false;
    return true;
}

void Delay::publishTimes() noexcept
{
    const auto left = lanes.front().offset;
    const auto right = lanes.size() > 1 ? lanes[1].offset : 0.0;
    currentTimeMs.store (static_cast<float> (delay / rate * 1000.0), std::memory_order_relaxed);
    currentOffsetMs.store (static_cast<float> ((right - left) / rate * 1000.0), std::memory_order_relaxed);
}

} // namespace wrenamp::delay
