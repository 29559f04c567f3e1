#pragma once

#include <cstring>

// For the inner loops. The compiler may not reorder a sum of floats, so those write their vectors out.

#define WREN_INLINE __attribute__ ((always_inline))

namespace wrenamp::dsp
{

/** Eight floats at once. A processor with shorter registers works on them in pieces. Pass them by reference only: as
    values their calling convention depends on the processor. */
constexpr int vectorWidth = 8;
using Vector = float __attribute__ ((vector_size (vectorWidth * sizeof (float))));

WREN_INLINE inline void load (Vector& v, const float* source) noexcept
{
    std::memcpy (&v, source, sizeof (v));
}
WREN_INLINE inline void store (float* target, const Vector& v) noexcept
{
    std::memcpy (target, &v, sizeof (v));
}

#if defined(__x86_64__)
inline const bool hasWideVectors = __builtin_cpu_supports ("avx2") && __builtin_cpu_supports ("fma");

template <typename Work>
__attribute__ ((target ("avx2,fma"), noinline)) void runWide (Work work) noexcept
{
    work();
}
#endif

/** Runs `work` in the version for the processor at hand. It and all that it calls must be WREN_INLINE. */
template <typename Work>
WREN_INLINE inline void runVectorised (Work work) noexcept
{
#if defined(__x86_64__)
    if (hasWideVectors)
        return runWide (work);
#endif
    work();
}

} // namespace wrenamp::dsp
