#pragma once

#include <cstddef>
#include <cstring>
#include <type_traits>

// SIMD vectors for inner loops. The compiler may not reorder floating-point additions, so it does not vectorise sums by
// itself.

#define WREN_INLINE __attribute__ ((always_inline))

namespace wrenamp::dsp
{

constexpr int vectorWidth = 8;
/** Eight floats. The compiler splits them for processors with shorter registers. Pass vectors by reference only: by
    value, the calling convention depends on the instruction set that a function is compiled for. */
using Vector = float __attribute__ ((vector_size (vectorWidth * sizeof (float))));
// runWidest() chooses between `Vector` and these two.
using ShortVector = float __attribute__ ((vector_size (sizeof (Vector) / 2)));
using WideVector = float __attribute__ ((vector_size (sizeof (Vector) * 2)));

template <typename V>
constexpr int widthOf = sizeof (V) / sizeof (float);
template <typename V>
using IntegersOf = decltype (V {} < V {}); // integers of the same size and number

using ShortDoubles = double __attribute__ ((vector_size (sizeof (ShortVector))));
using Doubles = double __attribute__ ((vector_size (sizeof (Vector))));
using WideDoubles = double __attribute__ ((vector_size (sizeof (WideVector))));
template <typename V> // a vector of doubles with the same size in bytes
using DoublesOf =
    std::conditional_t<widthOf<V> == 4, ShortDoubles, std::conditional_t<widthOf<V> == 8, Doubles, WideDoubles>>;

template <typename V>
WREN_INLINE inline void load (V& v, const float* source) noexcept
{
    std::memcpy (&v, source, sizeof (v));
}
template <typename V>
WREN_INLINE inline void store (float* target, const V& v) noexcept
{
    std::memcpy (target, &v, sizeof (v));
}

/** Interleaves the first half of all elements with the second half (perfect shuffle). */
template <typename V, std::size_t count>
WREN_INLINE inline void interleave (V (&vectors)[count]) noexcept
{
    V shuffled[count];
#pragma GCC unroll 8
    for (std::size_t i = 0; i < count / 2; ++i)
    {
        const V &a = vectors[i], &b = vectors[i + count / 2];
        if constexpr (widthOf<V> == 4)
        {
            shuffled[2 * i] = __builtin_shufflevector (a, b, 0, 4, 1, 5);
            shuffled[2 * i + 1] = __builtin_shufflevector (a, b, 2, 6, 3, 7);
        }
        else if constexpr (widthOf<V> == 8)
        {
            shuffled[2 * i] = __builtin_shufflevector (a, b, 0, 8, 1, 9, 2, 10, 3, 11);
            shuffled[2 * i + 1] = __builtin_shufflevector (a, b, 4, 12, 5, 13, 6, 14, 7, 15);
        }
        else
        {
            shuffled[2 * i] = __builtin_shufflevector (a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
            shuffled[2 * i + 1] =
                __builtin_shufflevector (a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31);
        }
    }
#pragma GCC unroll 8
    for (std::size_t i = 0; i < count; ++i)
        vectors[i] = shuffled[i];
}

/** Deinterleaves: vector i gets element i and every `count`-th element after it. With as many vectors as each has
    elements, this transposes the matrix. */
template <typename V, std::size_t count>
WREN_INLINE inline void deinterleave (V (&vectors)[count]) noexcept
{
#pragma GCC unroll 4
    for (int width = 1; width < widthOf<V>; width *= 2)
        interleave (vectors);
}

#if defined(__x86_64__)
inline const bool hasAvx2 = __builtin_cpu_supports ("avx2") && __builtin_cpu_supports ("fma");
inline const bool hasAvx512 = hasAvx2 && __builtin_cpu_supports ("avx512f") && __builtin_cpu_supports ("avx512vl")
                              && __builtin_cpu_supports ("avx512dq");

template <typename Work>
__attribute__ ((target ("avx2,fma"), noinline)) void runWithAvx2 (Work work) noexcept
{
    work();
}

template <typename Work>
__attribute__ ((target ("avx2,fma,avx512f,avx512vl,avx512dq"), noinline)) void runWithAvx512 (Work work) noexcept
{
    work.template operator()<WideVector>();
}
#endif

/** Runs `work` in a version compiled for AVX2 if the processor has it. `work` and every function that it calls must be
    WREN_INLINE, or they are compiled for the basic instruction set. */
template <typename Work>
WREN_INLINE inline void runVectorised (Work work) noexcept
{
#if defined(__x86_64__)
    if (hasAvx2)
        return runWithAvx2 (work);
#endif
    work();
}

/** Like runVectorised(), but passes a vector type to `work` as its template argument: the one that fills the
    processor's registers, at most `Widest`. */
template <typename Widest = WideVector, typename Work>
WREN_INLINE inline void runWidest (Work work) noexcept
{
#if defined(__x86_64__)
    if constexpr (vectorWidth < widthOf<Widest>)
        if (hasAvx512)
            return runWithAvx512 (work);
    if (hasAvx2)
        return runWithAvx2 ([&]() WREN_INLINE { work.template operator()<Vector>(); });
#endif
    work.template operator()<ShortVector>();
}

} // namespace wrenamp::dsp
