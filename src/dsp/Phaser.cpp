#include "dsp/Phaser.h"

#include "dsp/BadSamples.h"
#include "dsp/Smoothing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace wrenamp::phaser
{

namespace
{
// The corner of all stages sweeps between 200 and 2500 Hz at full depth. The notches lie above and below it.
constexpr auto centreHz = 707.1067811865476;
constexpr auto octavesUpAndDown = 1.8219280948873624;

double clampedTo (double highest, double value, double fallback = 0.0) noexcept
{
    return std::isfinite (value) ? std::clamp (value, 0.0, highest) : fallback;
}
} // namespace

void Phaser::prepare (double sampleRate) noexcept
{
    rate = sampleRate;
    controlCoefficient = dsp::smoothingCoefficient (0.02, rate);
    rateCoefficient = dsp::smoothingCoefficient (0.05, rate);
    fadeStep = dsp::stepPerSample (0.015, rate);
    reset();
}

void Phaser::reset() noexcept
{
    isFirstBlock = true;
    running = false;
}

Phaser::Controls Phaser::targetsOf (const Settings& settings) noexcept
{
    return { .mix = clampedTo (1.0, settings.mix * 0.01),
             .rateHz = clampedTo (8.0, settings.rateHz, 0.05),
             .depth = clampedTo (1.0, settings.depth),
             .feedback = clampedTo (0.5, settings.feedback),
             .sixStages = settings.sixStages ? 1.0 : 0.0 };
}

void Phaser::advance (const Controls& targets) noexcept
{
    for (const auto control : { &Controls::mix, &Controls::depth, &Controls::feedback, &Controls::sixStages })
        controls.*control = dsp::glideTowards (controls.*control, targets.*control, controlCoefficient);
    controls.rateHz = dsp::glideTowards (controls.rateHz, targets.rateHz, rateCoefficient);

    phase += controls.rateHz / rate;
    phase -= std::floor (phase);
}

/** Runs the all-pass stages in series. Returns the output of the fourth or of the sixth one, or a blend of both. */
double Phaser::shiftPhase (Stages& stages, double sample, double coefficient) const noexcept
{
    auto afterFour = 0.0;
    for (size_t i = 0; i < stages.size(); ++i)
    {
        // First-order all-pass filter: H(z) = (a + 1/z) / (1 + a/z)
        const auto difference = sample - stages[i];
        sample = stages[i] + coefficient * difference;
        stages[i] = sample + difference;
        if (i == 3)
            afterFour = sample;
    }
    return blend (afterFour, sample);
}

double Phaser::filter (Stages& stages, double input, double lfoPhase) const noexcept
{
    const auto sweep = std::sin (2.0 * std::numbers::pi * lfoPhase) * controls.depth * octavesUpAndDown;
    const auto cornerHz = std::min (centreHz * std::exp2 (sweep), 0.45 * rate);
    const auto g = std::tan (std::numbers::pi * cornerHz / rate);
    const auto coefficient = (g - 1.0) / (g + 1.0);

    // Where the phase shift is a multiple of 360 degrees, the feedback causes a peak. Limit it to 6 dB at any mix.
    const auto feedback =
        controls.mix > 0.5 ? std::min (controls.feedback, 1.0 / (2.0 * controls.mix + 1.0)) : controls.feedback;

    // The stages get x = input + feedback * output, without the delay of one sample that feedback usually has. They are
    // linear: output = gain * x + ringing, where `ringing` is their output for silence. Solve both equations for x.
    auto copy = stages;
    const auto ringing = shiftPhase (copy, 0.0, coefficient);
    const auto gainOfTwo = coefficient * coefficient;
    const auto gain = blend (gainOfTwo * gainOfTwo, gainOfTwo * gainOfTwo * gainOfTwo);
    const auto x = (input + feedback * ringing) / (1.0 - feedback * gain);

    // Where the stages invert the signal, the feedback lowers their output to 1 / (1 + feedback). Compensate for it, so
    // that a notch stays complete at a mix of 50 %.
    const auto wet = (1.0 + feedback) * shiftPhase (stages, x, coefficient);
    return input + controls.mix * (wet - input);
}

void Phaser::process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept
{
    const auto fadeTarget = settings.enabled ? 1.0 : 0.0;
    if (isFirstBlock)
        fade = fadeTarget;
    isFirstBlock = false;
    if (! settings.enabled && fade == 0.0)
    {
        running = false;
        return;
    }

    const auto targets = targetsOf (settings);
    if (! running)
    {
        controls = targets;
        phase = 0.0;
        channelStages = {};
        running = true;
    }

    const auto numUsed = std::min (static_cast<size_t> (std::max (numChannels, 0)), channelStages.size());
    for (auto unused = numUsed; unused < channelStages.size(); ++unused)
        channelStages[unused] = {};

    for (int i = 0; i < numSamples; ++i)
    {
        advance (targets);
        fade = dsp::moveTowards (fade, fadeTarget, fadeStep);
        for (size_t channel = 0; channel < numUsed; ++channel)
        {
            auto& sample = channels[channel][i];
            const double dry = dsp::isFinite (sample) ? sample : 0.0f;
            const auto wet = filter (channelStages[channel], dry, phase + 0.25 * static_cast<double> (channel));
            sample = static_cast<float> (dry + fade * (wet - dry));
        }
    }
    for (auto& stages : channelStages)
        for (auto& state : stages)
            state = std::isfinite (state) ? dsp::withoutDenormals (state) : 0.0;
}

} // namespace wrenamp::phaser
