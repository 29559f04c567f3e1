#include "engine/GuitarGlow.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace wrenamp
{

void GuitarGlow::prepare (double sampleRate) noexcept
{
    const auto shareOf = [sampleRate] (double seconds)
    { return static_cast<float> (1.0 - std::exp (-1.0 / (seconds * sampleRate))); };

    *this = {};
    highPass = static_cast<float> (std::exp (-2.0 * std::numbers::pi * 3000.0 / sampleRate));
    fastShare = shareOf (0.005);
    slowShare = shareOf (0.15);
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
