#pragma once

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstddef>

// Values that follow their targets without a jump, in steps of one chunk of samples.

namespace mossgate::rigplayer
{

/** Two ends of a straight line over a chunk. */
struct Ramp
{
    float from = 0.0f;
    float to = 0.0f;

    bool isConstant (float value) const noexcept { return from == value && to == value; }

    /** The value that sample `i` of `numSamples` has. The last one reaches the end. */
    float at (int i, int numSamples) const noexcept
    {
        return from + static_cast<float> (i + 1) * (to - from) / static_cast<float> (numSamples);
    }
};

/** How much of the way to a target is left after some samples, with a time constant of 10 ms. */
inline double glideLeft (int numSamples, double sampleRate) noexcept
{
    return std::exp (-numSamples / (0.01 * sampleRate));
}

/** Moves a value on towards its target. One that is no number any more starts again there. */
inline Ramp glide (float& value, float target, double left) noexcept
{
    const auto from = std::isfinite (value) ? value : target;
    const auto rest = static_cast<float> ((from - target) * left);
    value = std::abs (rest) < 1e-30f || target + rest == from ? target : target + rest;
    return { from, value };
}

inline void applyRamp (float* samples, int numSamples, Ramp gain) noexcept
{
    if (gain.isConstant (1.0f))
        return;
    for (int i = 0; i < numSamples; ++i)
        samples[i] *= gain.at (i, numSamples);
}

/** A gain that another thread sets. */
class LevelGain
{
public:
    explicit LevelGain (float gain = 1.0f) : wanted (gain), target (gain), current (gain) {}

    void set (float gain) noexcept { wanted.store (gain, std::memory_order_relaxed); }

    /** Takes over what was set, to glide there or to be there at once. Without its own value in force it rests at 1. */
    void follow (bool atOnce, bool inForce = true) noexcept
    {
        target = inForce ? wanted.load (std::memory_order_relaxed) : 1.0f;
        if (atOnce)
            current = target;
    }

    /** What was set, compared with what has been taken over. */
    float getChange() const noexcept { return target > 0.0f ? wanted.load (std::memory_order_relaxed) / target : 1.0f; }

    Ramp next (double left) noexcept { return glide (current, target, left); }

    void apply (float* const* channels, int numChannels, int numSamples, double left) noexcept
    {
        const auto ramp = next (left);
        for (int channel = 0; channel < numChannels; ++channel)
            applyRamp (channels[channel], numSamples, ramp);
    }

private:
    std::atomic<float> wanted;
    float target;
    float current;
};

/** Whether a side is silent in the mix, from the first to the last sample of the chunk. */
inline bool isUnheard (std::size_t side, Ramp mix) noexcept
{
    return mix.isConstant (side == 0 ? 1.0f : 0.0f);
}

/** How the sounds of the two sides are put together over a chunk. */
struct Morph
{
    Ramp mix;  // weight of side 1
    Ramp gain; // of the result

    /** Leaves the result in `side0`. */
    void apply (float* side0, const float* side1, int numSamples) const noexcept
    {
        if (mix.isConstant (1.0f))
            std::copy_n (side1, numSamples, side0);
        else if (! mix.isConstant (0.0f))
        {
            for (int i = 0; i < numSamples; ++i)
                side0[i] += mix.at (i, numSamples) * (side1[i] - side0[i]);
        }
        applyRamp (side0, numSamples, gain);
    }
};

} // namespace mossgate::rigplayer
