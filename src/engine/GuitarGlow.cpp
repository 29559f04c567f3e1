#include "engine/GuitarGlow.h"

#include "dsp/Smoothing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace wrenamp
{

void GuitarGlow::prepare (double sampleRate) noexcept
{
    *this = {};
    highPass = static_cast<float> (std::exp (-2.0 * std::numbers::pi * 3000.0 / sampleRate));
    fastShare = static_cast<float> (dsp::smoothingCoefficient (0.005, sampleRate));
    slowShare = static_cast<float> (dsp::smoothingCoefficient (0.15, sampleRate));
}

float GuitarGlow::process (const float* samples, int numSamples) noexcept
{
    float strongest = numSamples > 0 ? 0.0f : 1.0f;

    for (int i = 0; i < numSamples; ++i)
    {
        previousOutput = highPass * (previousOutput + samples[i] - previousInput);
        previousInput = samples[i];

        const auto power = previousOutput * previousOutput;
        fast += (power - fast) * fastShare;
        slow += (power - slow) * slowShare;
        strongest = std::max (strongest, fast / std::max (slow, 1.0e-12f));
    }

    if (! std::isfinite (slow))
        previousInput = previousOutput = fast = slow = 0.0f;

    return strongest;
}

} // namespace wrenamp
