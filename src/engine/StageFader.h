#pragma once

#include "dsp/OnOffRamp.h"
#include "dsp/Smoothing.h"

#include <algorithm>
#include <cmath>

namespace wrenamp
{

/** Fades a stage of the chain in and out within 15 ms, or 2 ms when the controls jump. The fade may span several
    blocks. A stage with a start-up transient first runs muted for `settlingSeconds`, rounded up to whole blocks. */
class StageFader
{
public:
    /** Call only while audio is stopped. The stage starts switched on or off, without a fade. */
    void prepare (double sampleRate, bool on, double settlingSeconds = 0.0) noexcept
    {
        settlingTime = settlingLeft = static_cast<int> (settlingSeconds * sampleRate);
        slowStep = sampleRate > 0.0 ? static_cast<float> (1.0 / (0.015 * sampleRate)) : 1.0f;
        step = slowStep;
        weight = on ? 1.0f : 0.0f;
    }

    /** Returns the weight of the stage's output during the next block. */
    compressor::OnOffRamp next (bool on, int numSamples, dsp::Pace pace = dsp::Pace::glide) noexcept
    {
        const auto target = on ? 1.0f : 0.0f;
        const auto start = weight;

        if (start == 0.0f && ! on)
            settlingLeft = settlingTime;
        if (start == target)
            step = slowStep;
        if (start == target || numSamples < 1)
            return { start, start, false, 0 };
        if (pace == dsp::Pace::jump)
        {
            step = 7.5f * slowStep;
            settlingLeft = 0;
        }
        if (start == 0.0f && settlingLeft > 0)
        {
            settlingLeft -= numSamples;
            return { 0.0f, 0.0f, true, 0 };
        }

        const auto distance = std::abs (target - start);
        const auto length = std::clamp (static_cast<int> (std::ceil (distance / step)), 1, numSamples);
        const auto moved = static_cast<float> (length) * step;

        // End exactly on the target: a rounding error would keep the fade running forever.
        weight = moved >= distance ? target : start + std::copysign (moved, target - start);
        return { start, weight, true, length };
    }

private:
    float slowStep = 1.0f, step = 1.0f;
    float weight = 0.0f;
    int settlingTime = 0, settlingLeft = 0; // samples
};

/** Crossfades from dry (0) to wet (1) along the ramp, in place in `wet`. */
inline void crossfade (const float* dry, float* wet, int numSamples, const compressor::OnOffRamp& ramp) noexcept
{
    for (int i = 0; i < numSamples; ++i)
        wet[i] = dry[i] + ramp.weightAt (i, numSamples) * (wet[i] - dry[i]);
}

} // namespace wrenamp
