#pragma once

#include <bit>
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

} // namespace wrenamp::dsp
