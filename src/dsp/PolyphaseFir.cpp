#include "dsp/PolyphaseFir.h"

#include "dsp/BlockMaths.h"
#include "dsp/FastMaths.h"
#include "dsp/KaiserWindow.h"
#include "dsp/Vectors.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace wrenamp::dsp
{

namespace
{
constexpr int blockLength = 64;
constexpr int mostPhases = 64;

/** Returns whether the vectorised loops below support this design. Others use a slower, general loop. */
constexpr bool isFast (int phases, int numTaps) noexcept
{
    return (phases == 2 || phases == 4 || phases == 8) && numTaps % 2 == 0;
}

/** Designs a low-pass at 0.9 times the Nyquist frequency of the base rate, with a gain of 1. */
std::vector<float> designPrototype (int phases, int numTaps)
{
    constexpr auto pi = std::numbers::pi;
    const auto cutoff = 0.45 / phases;
    const auto centre = (numTaps - 1) / 2.0;
    const KaiserWindow window (9.0);

    std::vector<float> taps (static_cast<size_t> (numTaps));
    auto sum = 0.0;
    for (int n = 0; n < numTaps; ++n)
    {
        const auto distance = n - centre;
        const auto sinc = distance == 0.0 ? 2.0 * cutoff : polySin (2.0 * pi * cutoff * distance) / (pi * distance);
        taps[static_cast<size_t> (n)] = static_cast<float> (sinc * window (distance / centre));
        sum += taps[static_cast<size_t> (n)];
    }

    const auto scale = static_cast<float> (1.0 / sum);
    for (auto& tap : taps)
        tap *= scale;
    return taps;
}

/** The prototype filter is symmetric, so the last phase has the taps of the first one in reverse, and so on inwards.
    Two such phases share their multiplications: the sums of mirrored input samples give the part that both outputs have
    in common, the differences give the part that is added to one output and subtracted from the other. */
template <typename V, int phases>
WREN_INLINE inline void
upsampleFast (const float* x, int numSamples, const float* taps, int numTaps, float* output) noexcept
{
    constexpr int together = phases == 2 ? 1 : 2; // pairs of phases at once: their sums must fit into the registers
    for (int i = 0; i < numSamples; i += 2 * widthOf<V>, x += 2 * widthOf<V>)
    {
        V rows[2][std::size_t { phases }];
        const auto* tap = taps;
#pragma GCC unroll 2
        for (int pair = 0; pair < phases / 2; pair += together)
        {
            V common[std::size_t { together }][2] = {}, apart[std::size_t { together }][2] = {};
            for (int k = 0; k < numTaps / 2; ++k, tap += 2 * together)
#pragma GCC unroll 2
                for (int w = 0; w < 2; ++w)
                {
                    V late, early;
                    load (late, x + w * widthOf<V> - k);
                    load (early, x + w * widthOf<V> - numTaps + 1 + k);
                    const V sum = late + early, difference = late - early;
#pragma GCC unroll 2
                    for (int p = 0; p < together; ++p)
                    {
                        common[p][w] += sum * tap[2 * p];
                        apart[p][w] += difference * tap[2 * p + 1];
                    }
                }
#pragma GCC unroll 2
            for (int p = 0; p < together; ++p)
#pragma GCC unroll 2
                for (int w = 0; w < 2; ++w)
                {
                    rows[w][pair + p] = common[p][w] + apart[p][w];
                    rows[w][phases - 1 - pair - p] = common[p][w] - apart[p][w];
                }
        }
#pragma GCC unroll 2
        for (auto& row : rows)
        {
#pragma GCC unroll 3
            for (int width = 1; width < phases; width *= 2)
                interleave (row);
#pragma GCC unroll 8
            for (int p = 0; p < phases; ++p, output += widthOf<V>)
                store (output, row[p]);
        }
    }
}

template <typename V, int phases>
WREN_INLINE inline void downsampleFast (const float* input,
                                        int numSamples,
                                        float* rows,
                                        int rowLength,
                                        const float* taps,
                                        int numTaps,
                                        float* output) noexcept
{
    for (int i = 0; i < numSamples; i += widthOf<V>)
    {
        V part[std::size_t { phases }];
#pragma GCC unroll 8
        for (int p = 0; p < phases; ++p, input += widthOf<V>)
            load (part[p], input);
        deinterleave (part);
#pragma GCC unroll 8
        for (int p = 0; p < phases; ++p)
            store (rows + p * rowLength + i, part[p]);
    }

    constexpr int together = phases == 2 ? 2 : 4; // phases at once: their sums must fit into the registers
    for (int i = 0; i < numSamples; i += 2 * widthOf<V>)
    {
        V sums[std::size_t { together }][2] = {};
        for (int phase = 0; phase < phases; phase += together)
            for (int k = 0; k < numTaps; ++k)
#pragma GCC unroll 4
                for (int p = 0; p < together; ++p)
#pragma GCC unroll 2
                    for (int w = 0; w < 2; ++w)
                    {
                        V x;
                        load (x, rows + (phase + p) * rowLength + i + w * widthOf<V> - k);
                        sums[p][w] += x * taps[(phase + p) * numTaps + k];
                    }
#pragma GCC unroll 2
        for (int w = 0; w < 2; ++w)
        {
            V sum = sums[0][w] + sums[1][w];
            if constexpr (together == 4)
                sum += sums[2][w] + sums[3][w];
            store (output + i + w * widthOf<V>, sum);
        }
    }
}
} // namespace

bool PolyphaseFir::design (int newPhases, int newChannels, int newTapsPerPhase)
{
    if (newPhases < 2 || newPhases > mostPhases || newTapsPerPhase < 4 || newTapsPerPhase > 1024)
        return false;

    phases = newPhases;
    channels = std::clamp (newChannels, 0, 16);
    numTaps = newTapsPerPhase;
    prototype = designPrototype (phases, phases * numTaps);

    // Upsampling inserts zeros between the samples, which divides the level by the factor: the taps compensate for it.
    const auto tapOf = [this] (int phase, int k) { return prototype[static_cast<size_t> (phase + k * phases)]; };
    const auto gain = static_cast<float> (phases);
    upTaps.clear();
    if (isFast (phases, numTaps))
    {
        const auto together = phases == 2 ? 1 : 2;
        for (int pair = 0; pair < phases / 2; pair += together)
            for (int k = 0; k < numTaps / 2; ++k)
                for (int p = pair; p < pair + together; ++p)
                {
                    const auto late = tapOf (p, k), early = tapOf (p, numTaps - 1 - k);
                    upTaps.push_back (0.5f * gain * (late + early));
                    upTaps.push_back (0.5f * gain * (late - early));
                }
    }
    else
    {
        for (int p = 0; p < phases; ++p)
            for (int k = 0; k < numTaps; ++k)
                upTaps.push_back (gain * tapOf (p, k));
    }

    downTaps.clear();
    for (int p = phases - 1; p >= 0; --p)
        for (int k = 0; k < numTaps; ++k)
            downTaps.push_back (tapOf (p, k));

    rowLength = numTaps + blockLength;
    upRows.assign (static_cast<size_t> (channels), Rows (static_cast<size_t> (rowLength)));
    downRows.assign (static_cast<size_t> (channels), Rows (static_cast<size_t> (phases * rowLength)));
    return true;
}

void PolyphaseFir::reset() noexcept
{
    for (auto* signals : { &upRows, &downRows })
        for (auto& rows : *signals)
            std::fill (rows.begin(), rows.end(), 0.0f);
}

void PolyphaseFir::upsample (const float* const* input, int numChannels, int numSamples, float* const* output) noexcept
{
    for (int c = 0; c < std::min (numChannels, channels); ++c)
        for (int from = 0; from < numSamples; from += blockLength)
        {
            auto* const past = upRows[static_cast<size_t> (c)].data();
            auto* const x = past + numTaps;
            const auto n = std::min (blockLength, numSamples - from);
            std::copy_n (input[c] + from, n, x);
            upsampleBlock (x, n, output[c] + phases * from);
            std::copy (past + n, x + n, past);
        }
}

void PolyphaseFir::upsampleBlock (const float* x, int numSamples, float* output) const noexcept
{
    if (! isFast (phases, numTaps))
    {
        std::array<float, blockLength> row;
        for (int p = 0; p < phases; ++p)
        {
            convolveBlock (x, upTaps.data() + p * numTaps, numTaps, row.data(), numSamples);
            for (int i = 0; i < numSamples; ++i)
                output[i * phases + p] = row[static_cast<size_t> (i)];
        }
        return;
    }

    alignas (WideVector) std::array<float, 8 * blockLength> upsampled; // has room for whole vectors
    runWidest (
        [&, this]<typename V>() WREN_INLINE
        {
            if (phases == 8)
                upsampleFast<V, 8> (x, numSamples, upTaps.data(), numTaps, upsampled.data());
            else if (phases == 4)
                upsampleFast<V, 4> (x, numSamples, upTaps.data(), numTaps, upsampled.data());
            else
                upsampleFast<V, 2> (x, numSamples, upTaps.data(), numTaps, upsampled.data());
        });
    std::copy_n (upsampled.data(), phases * numSamples, output);
}

void PolyphaseFir::downsample (const float* const* input,
                               int numChannels,
                               int numSamples,
                               float* const* output) noexcept
{
    for (int c = 0; c < std::min (numChannels, channels); ++c)
        for (int from = 0; from < numSamples; from += blockLength)
        {
            auto* const past = downRows[static_cast<size_t> (c)].data();
            const auto n = std::min (blockLength, numSamples - from);
            downsampleBlock (input[c] + phases * from, n, past + numTaps, output[c] + from);
            for (int p = 0; p < phases; ++p)
                std::copy_n (past + p * rowLength + n, numTaps, past + p * rowLength);
        }
}

void PolyphaseFir::downsampleBlock (const float* input, int numSamples, float* rows, float* output) const noexcept
{
    std::array<float, blockLength> downsampled; // has room for whole vectors
    if (! isFast (phases, numTaps))
    {
        std::fill_n (output, numSamples, 0.0f);
        for (int p = 0; p < phases; ++p)
        {
            auto* const row = rows + p * rowLength;
            for (int i = 0; i < numSamples; ++i)
                row[i] = input[i * phases + p];
            convolveBlock (row, downTaps.data() + p * numTaps, numTaps, downsampled.data(), numSamples);
            for (int i = 0; i < numSamples; ++i)
                output[i] += downsampled[static_cast<size_t> (i)];
        }
        return;
    }

    alignas (WideVector) std::array<float, 8 * blockLength> high;
    std::copy_n (input, phases * numSamples, high.data());
    runWidest (
        [&, this]<typename V>() WREN_INLINE
        {
            if (phases == 8)
                downsampleFast<V, 8> (
                    high.data(), numSamples, rows, rowLength, downTaps.data(), numTaps, downsampled.data());
            else if (phases == 4)
                downsampleFast<V, 4> (
                    high.data(), numSamples, rows, rowLength, downTaps.data(), numTaps, downsampled.data());
            else
                downsampleFast<V, 2> (
                    high.data(), numSamples, rows, rowLength, downTaps.data(), numTaps, downsampled.data());
        });
    std::copy_n (downsampled.data(), numSamples, output);
}

} // namespace wrenamp::dsp
