#pragma once

#include "dsp/Smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <random>
#include <span>
#include <utility>

namespace wrenamp::compressor
{

/** Stores the last two seconds of the input, without silence, at a low sample rate that suffices to measure levels. */
class LastNotes
{
public:
    static constexpr double rate = 250.0;
    static constexpr int count = 500;

    void add (const float* input, int numSamples, double sampleRate, double silentLevel) noexcept
    {
        // Sample at random intervals: regular ones could hit every cycle of a note at the same phase.
        const auto longestWait = static_cast<unsigned> (dsp::samplesIn (2.0 / rate, sampleRate));
        for (; untilNext < numSamples; untilNext += 1 + static_cast<int> (random() % longestWait))
        {
            const auto sample = std::isfinite (input[untilNext]) ? input[untilNext] : 0.0f;
            peak = std::max (peak * static_cast<float> (dsp::decayPerSample (0.15, rate)), std::abs (sample));
            if (peak > silentLevel)
                samples[std::exchange (oldest, (oldest + 1) % samples.size())] = sample;
        }
        untilNext -= numSamples;
    }

    /** Multiplies the stored samples by the gain and returns them, oldest first. */
    std::span<float> getScaled (float gain) noexcept
    {
        std::rotate (samples.begin(), samples.begin() + static_cast<std::ptrdiff_t> (oldest), samples.end());
        oldest = 0;
        for (auto& sample : samples)
            sample *= gain;
        return samples;
    }

private:
    std::array<float, count> samples {};
    std::size_t oldest = 0;
    float peak = 0.0f;
    int untilNext = 0;
    std::minstd_rand random;
};

} // namespace wrenamp::compressor
