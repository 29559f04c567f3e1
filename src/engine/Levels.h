#pragma once

#include "dsp/Peak.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace wrenamp
{

using dsp::peakOf;

/** What meters call silence. */
inline constexpr float silenceDb = -90.0f;

inline float levelDb (float peak) noexcept
{
    return peak > 0.0f ? std::max (silenceDb, 20.0f * std::log10 (peak)) : silenceDb;
}

/** Raises a published peak; a reader that takes it meanwhile loses nothing. */
inline void raisePeak (std::atomic<float>& published, float peak) noexcept
{
    auto highest = published.load (std::memory_order_relaxed);
    while (peak > highest && ! published.compare_exchange_weak (highest, peak, std::memory_order_relaxed))
    {
    }
}

} // namespace wrenamp
