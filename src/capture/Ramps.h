#pragma once

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstddef>

// Smoothed gains, which are updated once in each chunk of samples and interpolated linearly within it.

namespace mossgate::rigplayer
{

/** A value that changes linearly over a chunk. */
struct Ramp
{
    float from = 0.0f;
    float to = 0.0f;

    bool isConstant (float value) const noexcept { return from == value && to == value; }

    /** Returns the value at sample `i` of `numSamples`. The last sample has the value `to`. */
    float at (int i, int numSamples) const noexcept
    {
        return from + static_cast<float> (i + 1) * (to - from) / static_cast<float> (numSamples);
    }
};

/** Returns the fraction of the distance to a target that remains after `numSamples` of exponential smoothing, with a
    time constant of 10 ms. */
inline double smoothingDecay (int numSamples, double sampleRate) noexcept
{
    return std::exp (-numSamples / (0.01 * sampleRate));
}

/** Moves the value towards its target and returns the change as a ramp. `smoothing` is the result of smoothingDecay().
    A non-finite value is replaced by the target. */
inline Ramp glide (float& value, float target, double smoothing) noexcept
{
    const auto from = std::isfinite (value) ? value : target;
    const auto rest = static_cast<float> ((from - target) * smoothing);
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

/** A smoothed gain. Any thread may call `set`; all other functions belong to the audio thread. */
class SmoothedGain
{
public:
    explicit SmoothedGain (float gain = 1.0f) : wanted (gain), target (gain), current (gain) {}

    void set (float gain) noexcept { wanted.store (gain, std::memory_order_relaxed); }

    /** Makes the value of `set` the target, or a gain of 1 if `isEnabled` is false. The gain moves there smoothly, or
        immediately if `atOnce` is true. */
    void updateTarget (bool atOnce, bool isEnabled = true) noexcept
    {
        target = isEnabled ? wanted.load (std::memory_order_relaxed) : 1.0f;
        if (atOnce)
            current = target;
    }

    /** Returns the ratio of the latest value of `set` to the present target. */
    float getChange() const noexcept { return target > 0.0f ? wanted.load (std::memory_order_relaxed) / target : 1.0f; }

    Ramp next (double smoothing) noexcept { return glide (current, target, smoothing); }

    void apply (float* const* channels, int numChannels, int numSamples, double smoothing) noexcept
    {
        const auto ramp = next (smoothing);
        for (int channel = 0; channel < numChannels; ++channel)
            applyRamp (channels[channel], numSamples, ramp);
    }

private:
    std::atomic<float> wanted;
    float target;
    float current;
};

/** Returns the mix at which the weight of a side is 0. */
constexpr float mixWithout (std::size_t side) noexcept
{
    return side == 0 ? 1.0f : 0.0f;
}

/** Returns whether the weight of a side is 0 for the whole chunk. */
inline bool isInaudible (std::size_t side, Ramp mix) noexcept
{
    return mix.isConstant (mixWithout (side));
}

/** The crossfade between the two sides over a chunk. */
struct Morph
{
    Ramp mix;  // weight of side 1
    Ramp gain; // of the result

    /** Writes the result to `side0`. */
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
