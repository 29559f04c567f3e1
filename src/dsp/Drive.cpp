#include "dsp/Drive.h"

#include "dsp/BadSamples.h"
#include "dsp/Decibels.h"
#include "dsp/DiodeClipper.h"
#include "dsp/Smoothing.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace wrenamp::drive
{

namespace
{
constexpr double samplePerVolt = 0.5;
constexpr double gainResistorOhms = 4700.0;
constexpr double feedbackFarads = 5.1e-11;
constexpr double lowestGainDb = 18.5, highestGainDb = 38.0;

constexpr double shelfDb = 9.0;         // above the presence corner
constexpr double kneeStart = 0.7498942; // -2.5 dBFS
constexpr double kneeWidth = 0.08788162;
constexpr float ceiling = 0.8912509f; // -1 dBFS

// One value for each position of a knob, 0 to 10.
using KnobTable = std::array<double, 11>;
constexpr KnobTable toneShelfDb { -4.6, -3.7, -2.3, -1.2, -0.5, 0.0, 0.6, 2.1, 4.9, 10.2, 13.5 };
constexpr KnobTable toneCornerHz { 497, 403, 326, 100, 109, 300, 114, 420, 1063, 3187, 5289 };
constexpr KnobTable makeupTableDb { -11.47, -12.7,  -13.77, -14.76, -15.59, -16.33,
                                    -16.97, -17.53, -18.01, -18.42, -18.76 };

struct KnobPosition
{
    size_t below;
    double beyond; // 0 to 1, towards the next

    explicit KnobPosition (double knob) noexcept
        : below (std::min<size_t> (static_cast<size_t> (std::clamp (knob, 0.0, 10.0)), 9)),
          beyond (std::clamp (knob, 0.0, 10.0) - static_cast<double> (below))
    {
    }
};

/** A smooth curve through the points (Catmull-Rom). */
double makeupFor (double gainKnob) noexcept
{
    const KnobPosition position (gainKnob);
    const auto i = position.below;
    const auto u = position.beyond;
    const auto before = makeupTableDb[std::max<size_t> (i, 1) - 1], from = makeupTableDb[i];
    const auto to = makeupTableDb[i + 1], after = makeupTableDb[std::min<size_t> (i, 8) + 2];
    return from
           + 0.5 * u
                 * ((to - before)
                    + u * ((2.0 * before - 5.0 * from + 4.0 * to - after) + u * (3.0 * (from - to) + after - before)));
}

double softlyLimited (double sample) noexcept
{
    const auto over = std::abs (sample) - kneeStart;
    if (! (over > 0.0))
        return sample;

    const auto u = std::min (over / kneeWidth, 3.0);
    return std::copysign (kneeStart + kneeWidth * u * (27.0 + u * u) / (27.0 + 9.0 * u * u), sample);
}
} // namespace

void Drive::OnePole::tune (double cornerHz, double sampleRate) noexcept
{
    const auto g = dsp::polyTan (std::numbers::pi * std::min (cornerHz, 0.45 * sampleRate) / sampleRate);
    share = g / (1.0 + g);
}

bool Drive::prepare (double sampleRate, int oversamplingFactor)
{
    prepared = false;
    rate = std::isfinite (sampleRate) && sampleRate > 0.0 ? sampleRate : 48000.0;
    const auto chosen = rate <= 50000.0 ? 8 : rate <= 100000.0 ? 4 : 2;
    oversampling = oversamplingFactor > 0 ? oversamplingFactor : chosen;
    if (oversampling < 2 || oversampling > largestOversampling || ! oversampler.design (oversampling, 2, tapsPerPhase))
        return false;

    for (auto& signal : upsampled)
        signal.assign (static_cast<size_t> (chunkLength * oversampling), 0.0f);
    knobsKnown = false;
    clipCount = 0;
    reset();
    prepared = true;
    return true;
}

void Drive::reset() noexcept
{
    oversampler.reset();
    for (auto* filter : filters())
        filter->state = 0.0;
    diodeVoltage = 0.0;
    broken = false;
}

std::array<Drive::OnePole*, 7> Drive::filters() noexcept
{
    return { &inputLows,          &feedback,       &toneStack.dcBlocker, &toneStack.body,
             &toneStack.presence, &toneStack.tone, &toneStack.smoothing };
}

void Drive::designFilters() noexcept
{
    const auto gainDb = lowestGainDb + (highestGainDb - lowestGainDb) * std::clamp (inEffect.gain, 0.0, 10.0) / 10.0;
    resistance.to = (dsp::dbToGain (gainDb) - 1.0) * gainResistorOhms;
    inputLows.tune (720.0, rate);
    feedback.tune (1.0 / (2.0 * std::numbers::pi * resistance.to * feedbackFarads), rate);

    const auto fastRate = oversampling * rate;
    toneStack.dcBlocker.tune (12.0, fastRate);
    toneStack.body.tune (600.0, fastRate);
    toneStack.presence.tune (1500.0, fastRate);
    toneStack.smoothing.tune (8500.0, fastRate);
    toneStack.presenceShelf = dsp::dbToGain (shelfDb) - 1.0;

    const KnobPosition position (inEffect.tone);
    const auto between = [&position] (const KnobTable& table)
    { return std::lerp (table[position.below], table[position.below + 1], position.beyond); };
    const auto cornerRatio = toneCornerHz[position.below + 1] / toneCornerHz[position.below];
    toneStack.tone.tune (toneCornerHz[position.below] * std::pow (cornerRatio, position.beyond), fastRate);
    toneStack.toneShelf = dsp::dbToGain (between (toneShelfDb));
    toneStack.toneOffCentre = inEffect.tone != 5.0;

    makeupDb = makeupFor (inEffect.gain);
}

void Drive::moveKnobs (const Knobs& wanted, int numSamples) noexcept
{
    const auto chunks = static_cast<double> (numSamples) / chunkLength;
    const auto largestStep = 32000.0 / rate * chunks; // 20 ms from end to end
    auto moved = false;
    const auto move = [largestStep, &moved] (double& knob, double target)
    {
        if (std::abs (target - knob) < 1e-6)
            return;
        knob = dsp::moveTowards (knob, target, largestStep);
        moved = true;
    };
    move (inEffect.gain, wanted.gain);
    move (inEffect.tone, wanted.tone);
    if (moved)
        designFilters();

    const auto volumeDistance = wanted.volumeDb - inEffect.volumeDb;
    const auto volumeShare =
        std::abs (volumeDistance) >= 1e-4 ? dsp::sharePerSample (0.01, rate / chunkLength) * chunks : 1.0;
    inEffect.volumeDb += volumeDistance * volumeShare;
    outputGain.to = dsp::dbToGain (makeupDb + inEffect.volumeDb);
}

void Drive::process (float* samples, int numSamples, const Knobs& knobs) noexcept
{
    if (! prepared)
        return;

    const Knobs wanted { .gain = dsp::finiteOr (knobs.gain, 5.0),
                         .tone = dsp::finiteOr (knobs.tone, 5.0),
                         .volumeDb = std::clamp (dsp::finiteOr (knobs.volumeDb, 0.0), -12.0, 12.0) };
    if (! std::exchange (knobsKnown, true))
    {
        inEffect = wanted;
        designFilters();
        outputGain.to = dsp::dbToGain (makeupDb + inEffect.volumeDb);
    }

    for (int from = 0; from < numSamples; from += chunkLength)
    {
        const auto chunk = std::min (chunkLength, numSamples - from);
        resistance.from = resistance.to;
        outputGain.from = outputGain.to;
        moveKnobs (wanted, chunk);
        processChunk (samples + from, chunk);
    }
    tidy();
}

void Drive::processChunk (float* samples, int numSamples) noexcept
{
    std::array<float, chunkLength> clean, driven;
    for (size_t i = 0; i < static_cast<size_t> (numSamples); ++i)
    {
        const auto volts = std::isfinite (samples[i]) ? samples[i] / samplePerVolt : 0.0;
        clean[i] = static_cast<float> (volts);
        driven[i] = static_cast<float> (feedback.process (volts - inputLows.process (volts)));
    }

    const float* signals[] = { clean.data(), driven.data() };
    float* fast[] = { upsampled[0].data(), upsampled[1].data() };
    oversampler.upsample (signals, 2, numSamples, fast);
    clipAndColour (fast[0], fast[1], numSamples * oversampling);
    oversampler.downsample (fast, 1, numSamples, &samples);

    for (int i = 0; i < numSamples; ++i)
    {
        broken = broken || ! std::isfinite (samples[i]);
        if (std::abs (samples[i]) <= ceiling)
            continue;
        samples[i] = std::isnan (samples[i]) ? 0.0f : std::copysign (ceiling, samples[i]);
        ++clipCount;
    }
}

void Drive::clipAndColour (float* clean, const float* driven, int numSteps) noexcept
{
    struct Step
    {
        double current, conductance;
        ClipBounds bounds;
    };
    std::array<Step, chunkLength * largestOversampling> steps;
    const auto progressAt = [numSteps] (int step) { return static_cast<double> (step + 1) / numSteps; };
    for (int i = 0; i < numSteps; ++i)
    {
        const auto ohms = resistance.at (progressAt (i));
        const auto current = driven[i] / gainResistorOhms;
        steps[static_cast<size_t> (i)] = { current, 1.0 / ohms, clipBounds (Diodes::pair, current, ohms) };
    }

    // Each step waits for the one before. Without a call in the loop and with local copies, all states stay in
    // registers.
    auto tones = toneStack;
    auto voltage = diodeVoltage;
    for (int i = 0; i < numSteps; ++i)
    {
        const auto& [current, conductance, bounds] = steps[static_cast<size_t> (i)];
        for (int tries = 0; tries < 4; ++tries)
        {
            const auto before =
                std::exchange (voltage, clipWithin (bounds, Diodes::pair, current, conductance, voltage));
            if (std::abs (voltage - before) < 0.001)
                break;
        }

        const auto gain = samplePerVolt * outputGain.at (progressAt (i));
        clean[i] = static_cast<float> (softlyLimited (tones.process (clean[i] + voltage) * gain));
    }
    toneStack = tones;
    diodeVoltage = voltage;
}

void Drive::tidy() noexcept
{
    for (auto* filter : filters())
    {
        broken = broken || ! std::isfinite (filter->state);
        if (std::abs (filter->state) < 1e-25)
            filter->state = 0.0;
    }
    if (std::abs (diodeVoltage) < 1e-25)
        diodeVoltage = 0.0;

    // One bad sample would otherwise go round in the filters for good.
    if (broken || ! std::isfinite (diodeVoltage))
        reset();
}

} // namespace wrenamp::drive
