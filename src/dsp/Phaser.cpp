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
// The corner of all stages sweeps between 200 and 2500 Hz at full depth. The notches lie to both sides of it.
constexpr auto centreHz = 707.1067811865476;
constexpr auto octavesToEachSide = 1.8219280948873624;

double within (double highest, double value, double fallback = 0.0) noexcept
{
    return std::isfinite (value) ? std::clamp (value, 0.0, highest) : fallback;
}
} // namespace

void Phaser::prepare (double sampleRate) noexcept
{
    rate = sampleRate;
    controlShare = dsp::sharePerSample (0.02, rate);
    rateShare = dsp::sharePerSample (0.05, rate);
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
    return { .mix = within (1.0, settings.mix * 0.01),
             .rateHz = within (8.0, settings.rateHz, 0.05),
             .depth = within (1.0, settings.depth),
             .feedback = within (0.5, settings.feedback),
             .sixStages = settings.sixStages ? 1.0 : 0.0 };
}

void Phaser::advance (const Controls& targets) noexcept
{
    for (const auto control : { &Controls::mix, &Controls::depth, &Controls::feedback, &Controls::sixStages })
        controls.*control = dsp::glideTowards (controls.*control, targets.*control, controlShare);
    controls.rateHz = dsp::glideTowards (controls.rateHz, targets.rateHz, rateShare);

    phase += controls.rateHz / rate;
    phase -= std::floor (phase);
}

double Phaser::filter (Stages& stages, double input, double turns) const noexcept
{
    const auto sweep = std::sin (2.0 * std::numbers::pi * turns) * controls.depth * octavesToEachSide;
    const auto hz = std::min (centreHz * std::exp2 (sweep), 0.45 * rate);
    const auto g = std::tan (std::numbers::pi * hz / rate);
    const auto share = g / (1.0 + g);

    // The output of a stage for the input x is through * x + kept * state. All stages are linear, so the output of the
    // whole chain can be calculated before the chain runs. The feedback then needs no delay of one sample.
    const auto through = 2.0 * share - 1.0, kept = 2.0 * (1.0 - share);
    const auto blend = [this] (double four, double six) { return four + controls.sixStages * (six - four); };
    // Limit the gain of the peaks to 6 dB at any mix.
    const auto feedback =
        controls.mix > 0.5 ? std::min (controls.feedback, 1.0 / (2.0 * controls.mix + 1.0)) : controls.feedback;

    std::array<double, 7> rest {}, gain { 1.0 };
    for (size_t i = 0; i < stages.size(); ++i)
    {
        rest[i + 1] = rest[i] * through + kept * stages[i];
        gain[i + 1] = gain[i] * through;
    }
    auto sample = (input + feedback * blend (rest[4], rest[6])) / (1.0 - feedback * blend (gain[4], gain[6]));

    auto afterFour = 0.0;
    for (size_t i = 0; i < stages.size(); ++i)
    {
        const auto step = (sample - stages[i]) * share;
        const auto low = stages[i] + step;
        stages[i] = low + step;
        sample = 2.0 * low - sample;
        if (i == 3)
            afterFour = sample;
    }
    return input + controls.mix * ((1.0 + feedback) * blend (afterFour, sample) - input);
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
        sides = {};
        running = true;
    }

    const auto numSides = std::min (static_cast<size_t> (std::max (numChannels, 0)), sides.size());
    for (auto unused = numSides; unused < sides.size(); ++unused)
        sides[unused] = {};

    for (int i = 0; i < numSamples; ++i)
    {
        advance (targets);
        fade = dsp::moveTowards (fade, fadeTarget, fadeStep);
        for (size_t side = 0; side < numSides; ++side)
        {
            auto& sample = channels[side][i];
            const double dry = dsp::isFinite (sample) ? sample : 0.0f;
            const auto wet = filter (sides[side], dry, phase + 0.25 * static_cast<double> (side));
            sample = static_cast<float> (dry + fade * (wet - dry));
        }
    }
    for (auto& side : sides)
        for (auto& state : side)
            state = std::isfinite (state) ? dsp::withoutDenormals (state) : 0.0;
}

} // namespace wrenamp::phaser
