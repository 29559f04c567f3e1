#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace wrenamp::dsp
{

/** How a block applies changed settings. */
enum class Pace
{
    glide,
    stay, // keep the old settings
    jump  // apply the settings at once, while the amplifier is muted and only the tails of delay and reverb are audible
};

/** Sets the mix of an effect at once. Returns the gain by which the effect must scale its stored tail, so that the tail
    stays as loud as before. This gain is limited to 6 dB: a tail that was scaled further would be far too loud if the
    player raised the mix again. `currentMix` is therefore at most halved. The effect glides the rest of the way. */
inline float jumpToMix (float& currentMix, float mix) noexcept
{
    const auto before = std::exchange (currentMix, std::max (mix, 0.5f * currentMix));
    return currentMix > 0.0f ? before / currentMix : 1.0f;
}

/** Converts a time to samples, at least 1. */
inline int samplesIn (double seconds, double sampleRate) noexcept
{
    return std::max (static_cast<int> (std::lround (seconds * sampleRate)), 1);
}

/** Coefficient of an exponential smoother with the time constant `seconds`: the fraction of the distance to the
    target that remains after one sample. Returns 0 (no smoothing) when an argument is not positive and finite. */
inline double decayPerSample (double seconds, double sampleRate) noexcept
{
    const auto samples = seconds * sampleRate;
    if (! (seconds > 0.0 && sampleRate > 0.0 && std::isfinite (samples)))
        return 0.0;

    constexpr auto slowest = 0.99999994; // the largest float below 1: a coefficient of 1 would never move
    const auto decay = std::exp (-1.0 / samples);
    return decay < 1e-15 ? 0.0 : std::min (decay, slowest);
}

/** 1 - decayPerSample(): the fraction of the distance to the target that one sample covers. */
inline double smoothingCoefficient (double seconds, double sampleRate) noexcept
{
    return 1.0 - decayPerSample (seconds, sampleRate);
}

/** Smoothing coefficient of a one-pole low-pass with this corner frequency. */
inline double onePoleCoefficient (double cornerHz, double sampleRate) noexcept
{
    return smoothingCoefficient (0.5 / (std::numbers::pi * cornerHz), sampleRate);
}

/** One sample of exponential smoothing. `coefficient` is the fraction of the distance that it covers. Ends exactly on
   the target. */
inline double glideTowards (double value, double target, double coefficient) noexcept
{
    const auto next = value + (target - value) * coefficient;
    return next == value || std::abs (target - next) < 1e-9 ? target : next;
}

/** Step size with which moveTowards() crosses a range of 1 in `seconds`. */
inline double stepPerSample (double seconds, double sampleRate) noexcept
{
    return 1.0 / std::max (seconds * sampleRate, 1.0);
}

/** One step of a linear ramp that ends at the target. */
template <typename Number>
Number moveTowards (Number value, Number target, Number largestStep) noexcept
{
    return std::clamp (target, value - largestStep, value + largestStep);
}

} // namespace wrenamp::dsp
