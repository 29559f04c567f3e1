#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

namespace wrenamp::dsp
{

/** As std::isfinite, but the compiler can do it for several samples at once. */
inline bool isFinite (float x) noexcept
{
    constexpr std::uint32_t exponent = 0x7f800000;
    return (std::bit_cast<std::uint32_t> (x) & exponent) != exponent;
}

inline bool areFinite (const float* samples, int numSamples) noexcept
{
    auto numBad = 0;
    for (int i = 0; i < numSamples; ++i)
        numBad += isFinite (samples[i]) ? 0 : 1;
    return numBad == 0;
}

/** Turns samples that are not numbers into silence, before a filter remembers them. */
inline void silenceBadSamples (float* samples, int numSamples) noexcept
{
    for (int i = 0; i < numSamples; ++i)
        samples[i] = isFinite (samples[i]) ? samples[i] : 0.0f;
}

/** Lets a fading tail end, before its numbers get so small that the processor slows down. */
template <typename Number>
Number withoutDenormals (Number value) noexcept
{
    return std::abs (value) < Number (1e-15) ? Number {} : value;
}

inline double finiteOr (double value, double fallback) noexcept
{
    return std::isfinite (value) ? value : fallback;
}

/** Takes a new value for a setting, within its limits. One that is not a number leaves the setting as it is. */
template <typename Number>
void takeIfFinite (Number& setting, double value, double lowest, double highest) noexcept
{
    if (std::isfinite (value))
        setting = static_cast<Number> (std::clamp (value, lowest, highest));
}

} // namespace wrenamp::dsp
