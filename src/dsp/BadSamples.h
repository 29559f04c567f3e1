#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

namespace wrenamp::dsp
{

/** Like std::isfinite, but the compiler can vectorise it. */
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

/** Replaces NaN and infinity by 0. They would otherwise stay in the state of a recursive filter. */
inline void silenceBadSamples (float* samples, int numSamples) noexcept
{
    for (int i = 0; i < numSamples; ++i)
        samples[i] = isFinite (samples[i]) ? samples[i] : 0.0f;
}

/** Returns 0 for magnitudes below 1e-15. Decaying filter states would otherwise become denormal, which is slow. */
template <typename Number>
Number withoutDenormals (Number value) noexcept
{
    return std::abs (value) < Number (1e-15) ? Number {} : value;
}

inline double finiteOr (double value, double fallback) noexcept
{
    return std::isfinite (value) ? value : fallback;
}

/** Assigns the value to the setting, clamped to the limits. NaN and infinity leave the setting unchanged. */
template <typename Number>
void setIfFinite (Number& setting, double value, double lowest, double highest) noexcept
{
    if (std::isfinite (value))
        setting = static_cast<Number> (std::clamp (value, lowest, highest));
}

} // namespace wrenamp::dsp
