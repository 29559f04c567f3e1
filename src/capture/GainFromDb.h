#pragma once

#include <algorithm>
#include <cmath>

namespace mossgate
{

/** The largest gain that a pack or a capture can apply. No device needs more, but a damaged file may contain larger
    values. */
constexpr double maxGainDb = 40.0;

/** Converts a gain that was read from a pack or a capture to a linear gain of at most `maxGainDb`. Returns 1 for values
    close to 0 dB and for NaN. */
inline float gainFromDb (double db)
{
    return std::abs (db) >= 5e-4 ? static_cast<float> (std::pow (10.0, std::min (db, maxGainDb) / 20.0)) : 1.0f;
}

} // namespace mossgate
