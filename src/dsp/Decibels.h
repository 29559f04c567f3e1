#pragma once

#include "dsp/FastMaths.h"

namespace wrenamp::dsp
{

/** Returns minus infinity for a gain of 0. */
inline double gainToDb (double gain) noexcept
{
    return fastLog2 (gain) * 6.020599913279624; // 20 log10 2
}

inline double dbToGain (double db) noexcept
{
    return fastPow2 (db * 0.16609640474436813); // log2 10 / 20
}

} // namespace wrenamp::dsp
