#pragma once

#include "cabir/Maths.h"

// Frequency responses of analogue filters. `x` is the frequency divided by the corner or centre frequency.
namespace cabir::synth
{

inline constexpr auto butterworthQ = 0.707;

inline Complex lowPass1 (double x)
{
    return reciprocal ({ 1.0, x });
}

inline Complex lowPass2 (double x, double q)
{
    return reciprocal ({ 1.0 - x * x, x / q });
}

inline Complex highPass2 (double x, double q)
{
    return -x * x * lowPass2 (x, q);
}

inline Complex bandPass (double x, double q)
{
    return Complex (0.0, x / q) * lowPass2 (x, q);
}

} // namespace cabir::synth
