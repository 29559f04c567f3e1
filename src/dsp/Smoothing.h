#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace wrenamp::dsp
{

/** How a block follows the controls. */
enum class Pace
{
    glide,
    stay, // not at all
    jump  // at once, while nothing old is heard but echoes
};

/** For an effect whose mix jumps: gives the gain at which what it still holds stays as loud as it was. Above 6 dB that
    would burst out as soon as the player turned the mix up, so from there on the mix is left to glide. */
inline float jumpToMix (float& heardMix, float mix) noexcept
{
    const auto before = std::exchange (heardMix, std::max (mix, 0.5f * heardMix));
    return heardMix > 0.0f ? before / heardMix : 1.0f;
}

/** At least 1. */
inline int samplesIn (double seconds, double sampleRate) noexcept
{
    return std::max (static_cast<int> (std::lround (seconds * sampleRate)), 1);
}

/** What is left after one sample of a distance that shrinks to 1 / e in `seconds`. 0, meaning at once, when either
    value is not a positive number. */
inline double decayPerSample (double seconds, double sampleRate) noexcept
{
    const auto samples = seconds * sampleRate;
    if (! (seconds > 0.0 && sampleRate > 0.0 && std::isfinite (samples)))
        return 0.0;

    constexpr auto slowest = 0.99999994; // a time that is too long must still end
    const auto decay = std::exp (-1.0 / samples);
    return decay < 1e-15 ? 0.0 : std::min (decay, slowest);
}

/** The other half of decayPerSample(): how much of the distance one sample covers. */
inline double sharePerSample (double seconds, double sampleRate) noexcept
{
    return 1.0 - decayPerSample (seconds, sampleRate);
}

/** The same for a low-pass of one pole. */
inline double onePoleShare (double cornerHz, double sampleRate) noexcept
{
    return sharePerSample (0.5 / (std::numbers::pi * cornerHz), sampleRate);
}

/** One sample of a glide that covers this share of the distance, and arrives in the end. */
inline double glideTowards (double value, double target, double share) noexcept
{
    const auto next = value + (target - value) * share;
    return next == value || std::abs (target - next) < 1e-9 ? target : next;
}

/** The step that crosses a range of 1 in `seconds`, for moveTowards(). */
inline double stepPerSample (double seconds, double sampleRate) noexcept
{
    return 1.0 / std::max (seconds * sampleRate, 1.0);
}

/** One step towards the target, which is never passed. */
template <typename Number>
Number moveTowards (Number value, Number target, Number largestStep) noexcept
{
    return std::clamp (target, value - largestStep, value + largestStep);
}

} // namespace wrenamp::dsp
