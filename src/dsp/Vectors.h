#pragma once

#include <cstddef>
#include <cstring>
#include <type_traits>

// For the inner loops. The compiler may not reorder a sum of floats, so those write their vectors out.

#define WREN_INLINE __attribute__ ((always_inline))

namespace wrenamp::dsp
{

/** Eight floats at once. A processor with shorter registers works on them in pieces. Pass them by reference only: as
    values their calling convention depends on the processor. */
constexpr int vectorWidth = 8;
using Vector = float __attribute__ ((vector_size (vectorWidth * sizeof (float))));
// For runWidest
using ShortVector = float __attribute__ ((vector_size (sizeof (Vector) / 2)));
using WideVector = float __attribute__ ((vector_size (sizeof (Vector) * 2)));

template <typename V>
constexpr int widthOf = sizeof (V) / sizeof (float);
template <typename V>
using WholeOf = decltype (V {} < V {}); // as many whole numbers

using ShortDoubles = double __attribute__ ((vector_size (sizeof (ShortVector))));
using Doubles = double __attribute__ ((vector_size (sizeof (Vector))));
using WideDoubles = double __attribute__ ((vector_size (sizeof (WideVector))));
template <typename V> // in as long a vector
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

/** Shuffles all samples of the vectors like a pack of cards: one of the first half, one of the second, and so on. */
template <typename V, std::size_t count>
WREN_INLINE inline void riffle (V (&pack)[count]) noexcept
{
    V shuffled[count];
#pragma GCC unroll 8
    for (std::size_t i = 0; i < count / 2; ++i)
    {
        const V &a = pack[i], &b = pack[i + count / 2];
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
        pack[i] = shuffled[i];
}

/** Deals all samples out in turns: the first vector gets the first one, the second the next. With as many vectors as
    each has places, rows become columns. */
template <typename V, std::size_t count>
WREN_INLINE inline void deal (V (&pack)[count]) noexcept
{
#pragma GCC unroll 4
    for (int width = 1; width < widthOf<V>; width *= 2)
        riffle (pack);
}

#if defined(__x86_64__)
inline const bool hasWideVectors = __builtin_cpu_supports ("avx2") && __builtin_cpu_supports ("fma");
inline const bool hasWidestVectors = hasWideVectors && __builtin_cpu_supports ("avx512f")
                                     && __builtin_cpu_supports ("avx512vl") && __builtin_cpu_supports ("avx512dq");

template <typename Work>
__attribute__ ((target ("avx2,fma"), noinline)) void runWide (Work work) noexcept
{
    work();
}

template <typename Work>
__attribute__ ((target ("avx2,fma,avx512f,avx512vl,avx512dq"), noinline)) void runWider (Work work) noexcept
{
    work.template operator()<WideVector>();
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

/** The same for `work` that takes the type of its vectors, which are as long as the processor's registers, but not
    longer than `Widest`. */
template <typename Widest = WideVector, typename Work>
WREN_INLINE inline void runWidest (Work work) noexcept
{
#if defined(__x86_64__)
    if constexpr (vectorWidth < widthOf<Widest>)
        if (hasWidestVectors)
            return runWider (work);
    if (hasWideVectors)
        return runWide ([&]() WREN_INLINE { work.template operator()<Vector>(); });
#endif
    work.template operator()<ShortVector>();
}

} // namespace wrenamp::dsp
