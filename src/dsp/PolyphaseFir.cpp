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

/** Replaces each sample of `x` by `phases` samples: the outputs of the phases, which are FIR filters with `numTaps`
    taps.

    Each phase is the sum of a symmetric and an antisymmetric filter. Such a filter needs only one multiplication for
    two taps, since it can add or subtract their input samples first. The prototype is symmetric, so the last phase has
    the taps of the first one in reverse, the last but one has those of the second, and so on. With reversed taps, a
    phase is the difference of the same two filters.

    For each phase of the first half, `taps` contains a tap of the symmetric filter, one of the antisymmetric filter and
    so on. */
template <typename V, int phases>
WREN_INLINE inline void
upsampleFast (const float* x, int numSamples, const float* taps, int numTaps, float* output) noexcept
{
    constexpr int phasesAtOnce = phases == 2 ? 1 : 2; // their sums must fit into the registers
    for (int i = 0; i < numSamples; i += 2 * widthOf<V>, x += 2 * widthOf<V>)
    {
        V samples[2][std::size_t { phases }];
#pragma GCC unroll 2
        for (int phase = 0; phase < phases / 2; phase += phasesAtOnce)
        {
            V symmetric[std::size_t { phasesAtOnce }][2] = {}, antisymmetric[std::size_t { phasesAtOnce }][2] = {};
            for (int k = 0; k < numTaps / 2; ++k)
#pragma GCC unroll 2
                for (int w = 0; w < 2; ++w)
                {
                    V newer, older;
                    load (newer, x + w * widthOf<V> - k);
                    load (older, x + w * widthOf<V> - (numTaps - 1 - k));
                    const V sum = newer + older, difference = newer - older;
#pragma GCC unroll 2
                    for (int p = 0; p < phasesAtOnce; ++p)
                    {
                        const auto* const pair = taps + (phase + p) * numTaps + 2 * k;
                        symmetric[p][w] += sum * pair[0];
                        antisymmetric[p][w] += difference * pair[1];
                    }
                }
#pragma GCC unroll 2
            for (int p = 0; p < phasesAtOnce; ++p)
#pragma GCC unroll 2
                for (int w = 0; w < 2; ++w)
                {
                    samples[w][phase + p] = symmetric[p][w] + antisymmetric[p][w];
                    samples[w][phases - 1 - phase - p] = symmetric[p][w] - antisymmetric[p][w];
                }
        }
#pragma GCC unroll 2
        for (auto& vectors : samples)
        {
#pragma GCC unroll 3
            for (int width = 1; width < phases; width *= 2)
                interleave (vectors);
#pragma GCC unroll 8
            for (int p = 0; p < phases; ++p, output += widthOf<V>)
                store (output, vectors[p]);
        }
    }
}

/** Replaces each `phases` samples of `input` by one: the sum of the outputs of the phases. First deinterleaves the
    input into one signal per phase, each `signalLength` samples after the one before. */
template <typename V, int phases>
WREN_INLINE inline void downsampleFast (const float* input,
                                        int numSamples,
                                        float* signals,
                                        int signalLength,
                                        const float* taps,
                                        int numTaps,
                                        float* output) noexcept
{
    for (int i = 0; i < numSamples; i += widthOf<V>)
    {
        V samples[std::size_t { phases }];
#pragma GCC unroll 8
        for (int p = 0; p < phases; ++p, input += widthOf<V>)
            load (samples[p], input);
        deinterleave (samples);
#pragma GCC unroll 8
        for (int p = 0; p < phases; ++p)
            store (signals + p * signalLength + i, samples[p]);
    }

    constexpr int phasesAtOnce = phases == 2 ? 2 : 4; // their sums must fit into the registers
    for (int i = 0; i < numSamples; i += 2 * widthOf<V>)
    {
        V sums[std::size_t { phasesAtOnce }][2] = {};
        for (int phase = 0; phase < phases; phase += phasesAtOnce)
            for (int k = 0; k < numTaps; ++k)
#pragma GCC unroll 4
                for (int p = 0; p < phasesAtOnce; ++p)
#pragma GCC unroll 2
                    for (int w = 0; w < 2; ++w)
                    {
                        V x;
                        load (x, signals + (phase + p) * signalLength + i + w * widthOf<V> - k);
                        sums[p][w] += x * taps[(phase + p) * numTaps + k];
                    }
#pragma GCC unroll 2
        for (int w = 0; w < 2; ++w)
        {
            V sum = sums[0][w] + sums[1][w];
            if constexpr (phasesAtOnce == 4)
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
        for (int p = 0; p < phases / 2; ++p)
            for (int k = 0; k < numTaps / 2; ++k)
            {
                const auto tap = tapOf (p, k), mirrored = tapOf (p, numTaps - 1 - k);
                upTaps.push_back (0.5f * gain * (tap + mirrored)); // symmetric
                upTaps.push_back (0.5f * gain * (tap - mirrored)); // antisymmetric
            }
    }
    else
    {
        for (int p = 0; p < phases; ++p)
            for (int k = 0; k < numTaps; ++k)
                upTaps.push_back (gain * tapOf (p, k));
    }

    // Downsampling replaces `phases` samples by one. The latest of them is multiplied by the first tap of the
    // prototype, so the phases are stored in reverse order.
    downTaps.clear();
    for (int p = phases - 1; p >= 0; --p)
        for (int k = 0; k < numTaps; ++k)
            downTaps.push_back (tapOf (p, k));

    signalLength = numTaps + blockLength;
    upSignals.assign (static_cast<size_t> (channels), std::vector<float> (static_cast<size_t> (signalLength)));
    downSignals.assign (static_cast<size_t> (channels),
                        std::vector<float> (static_cast<size_t> (phases * signalLength)));
    return true;
}

void PolyphaseFir::reset() noexcept
{
    for (auto* signals : { &upSignals, &downSignals })
        for (auto& signal : *signals)
            std::fill (signal.begin(), signal.end(), 0.0f);
}

void PolyphaseFir::upsample (const float* const* input, int numChannels, int numSamples, float* const* output) noexcept
{
    for (int c = 0; c < std::min (numChannels, channels); ++c)
        for (int from = 0; from < numSamples; from += blockLength)
        {
            auto* const past = upSignals[static_cast<size_t> (c)].data();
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
        std::array<float, blockLength> samples;
        for (int p = 0; p < phases; ++p)
        {
            convolveBlock (x, upTaps.data() + p * numTaps, numTaps, samples.data(), numSamples);
            for (int i = 0; i < numSamples; ++i)
                output[i * phases + p] = samples[static_cast<size_t> (i)];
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
            auto* const past = downSignals[static_cast<size_t> (c)].data();
            const auto n = std::min (blockLength, numSamples - from);
            downsampleBlock (input[c] + phases * from, n, past + numTaps, output[c] + from);
            for (int p = 0; p < phases; ++p)
                std::copy_n (past + p * signalLength + n, numTaps, past + p * signalLength);
        }
}

void PolyphaseFir::downsampleBlock (const float* input, int numSamples, float* signals, float* output) const noexcept
{
    std::array<float, blockLength> downsampled; // has room for whole vectors
    if (! isFast (phases, numTaps))
    {
        std::fill_n (output, numSamples, 0.0f);
        for (int p = 0; p < phases; ++p)
        {
            auto* const signal = signals + p * signalLength;
            for (int i = 0; i < numSamples; ++i)
                signal[i] = input[i * phases + p];
            convolveBlock (signal, downTaps.data() + p * numTaps, numTaps, downsampled.data(), numSamples);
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
                    high.data(), numSamples, signals, signalLength, downTaps.data(), numTaps, downsampled.data());
            else if (phases == 4)
                downsampleFast<V, 4> (
                    high.data(), numSamples, signals, signalLength, downTaps.data(), numTaps, downsampled.data());
            else
                downsampleFast<V, 2> (
                    high.data(), numSamples, signals, signalLength, downTaps.data(), numTaps, downsampled.data());
        });
    std::copy_n (downsampled.data(), numSamples, output);
}

} // namespace wrenamp::dsp
