#pragma once

#include "dsp/Peak.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace wrenamp
{

using dsp::peakOf;

/** The lowest level that the meters show. */
inline constexpr float silenceDb = -90.0f;

inline float levelDb (float peak) noexcept
{
    return peak > 0.0f ? std::max (silenceDb, 20.0f * std::log10 (peak)) : silenceDb;
}

/** Atomic maximum: raises `published` to `peak` if that is higher. A reader may reset it at any time. */
inline void raisePeak (std::atomic<float>& published, float peak) noexcept
{
    auto highest = published.load (std::memory_order_relaxed);
    while (peak > highest && ! published.compare_exchange_weak (highest, peak, std::memory_order_relaxed))
    {
    }
}

} // namespace wrenamp
