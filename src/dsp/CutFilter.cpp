#include "dsp/CutFilter.h"

#include "dsp/BadSamples.h"
#include "dsp/Smoothing.h"

#include <algorithm>
#include <numbers>

namespace wrenamp::dsp
{

void CutFilter::prepare (double newSampleRate) noexcept
{
    sampleRate = newSampleRate;
    mixStep = static_cast<float> (1000.0 / (15.0 * sampleRate));

    // 1 % of the distance is left after 30 ms: 4.6 is ln 100.
    glideFactor = std::exp (-chunk / (0.03 * sampleRate / 4.6));
    started = false;
}

void CutFilter::reset() noexcept
{
    highPass.states = {};
    lowPass.states = {};
}

void CutFilter::scale (double gain) noexcept
{
    for (auto* stage : { &highPass, &lowPass })
        for (auto& state : stage->states)
            state.scale (gain);
}

void CutFilter::process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept
{
    if (! started)
    {
        startStage (highPass, settings.highPassOn, settings.highPassHz);
        startStage (lowPass, settings.lowPassOn, settings.lowPassHz);
        started = true;
    }
    // Clear channels that are not in use: they would otherwise come back with old sound.
    for (auto unused = static_cast<size_t> (std::max (numChannels, 0)); unused < 2; ++unused)
        highPass.states[unused] = lowPass.states[unused] = {};

    runStage (highPass, channels, numChannels, numSamples, settings.highPassOn, settings.highPassHz);
    runStage (lowPass, channels, numChannels, numSamples, settings.lowPassOn, settings.lowPassHz);
}

void CutFilter::design (Stage& stage, double cornerHz) const noexcept
{
    stage.cornerHz = cornerHz;
    const auto omega = 2.0 * std::numbers::pi * std::min (cornerHz, 0.45 * sampleRate) / sampleRate;
    constexpr auto q = std::numbers::sqrt2 / 2.0;
    stage.lastCoefficients = stage.coefficients =
        stage.highPass ? BiquadCoefficients::highPass (omega, q) : BiquadCoefficients::lowPass (omega, q);
}

void CutFilter::glide (Stage& stage, double targetHz) const noexcept
{
    const auto last = stage.coefficients;
    const auto distance = std::log (stage.cornerHz / targetHz);
    if (std::abs (distance) > 0.001)
        design (stage, targetHz * std::exp (distance * glideFactor));
    else if (stage.cornerHz != targetHz)
        design (stage, targetHz);
    stage.lastCoefficients = last;
}

void CutFilter::startStage (Stage& stage, bool on, double cornerHz) const noexcept
{
    stage = { stage.highPass };
    stage.mix = on ? 1.0f : 0.0f;
    design (stage, std::isfinite (cornerHz) ? std::max (cornerHz, 1.0) : stage.cornerHz);
}

void CutFilter::runStage (
    Stage& stage, float* const* channels, int numChannels, int numSamples, bool on, double targetHz) const noexcept
{
    const auto target = std::isfinite (targetHz) ? std::max (targetHz, 1.0) : stage.cornerHz;
    const auto goal = on ? 1.0f : 0.0f;

    for (int start = 0, length = 0; start < numSamples; start += length)
    {
        if (! on && stage.mix == 0.0f)
        {
            if (stage.cornerHz != target)
                design (stage, target);
            stage.position = (stage.position + numSamples - start) % chunk;
            return;
        }

        if (stage.position == 0)
            glide (stage, target);
        length = std::min (numSamples - start, chunk - stage.position);

        struct Step
        {
            BiquadCoefficients coefficients;
            float mix;
        };
        std::array<Step, chunk> steps;
        const auto moving = stage.mix != goal || stage.lastCoefficients != stage.coefficients;
        for (int i = 0; moving && i < length; ++i)
        {
            const auto progress = (stage.position + i + 1.0) / chunk;
            stage.mix = moveTowards (stage.mix, goal, mixStep);
            steps[static_cast<size_t> (i)] = {
                BiquadCoefficients::between (stage.lastCoefficients, stage.coefficients, progress), stage.mix
            };
        }

        for (int c = 0; c < std::min (numChannels, 2); ++c)
        {
            auto& state = stage.states[static_cast<size_t> (c)];
            auto* const samples = channels[c] + start;
            silenceBadSamples (samples, length);
            if (! moving)
                state.process (stage.coefficients, samples, length);
            else
                for (int i = 0; i < length; ++i)
                {
                    const auto& [coefficients, mix] = steps[static_cast<size_t> (i)];
                    const double x = samples[i], y = state.process (coefficients, x);
                    samples[i] = static_cast<float> (x + (y - x) * mix);
                }
            state.tidy();
        }

        stage.position = (stage.position + length) % chunk;
        if (! on && stage.mix == 0.0f)
            stage.states = {};
    }
}

} // namespace wrenamp::dsp
