#include "dsp/PolyphaseFir.h"

#include "dsp/FastMaths.h"
#include "dsp/KaiserWindow.h"
#include "dsp/VectorMaths.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace wrenamp::dsp
{

namespace
{
constexpr int roundUpToFour (int count)
{
    return (count + 3) / 4 * 4;
}

/** A low-pass at nine tenths of the lower rate's half, with a gain of 1. */
std::vector<float> designPrototype (int phases, int numTaps)
{
    constexpr auto pi = std::numbers::pi;
    const auto cutoff = 0.45 / phases;
    const auto centre = (numTaps - 1) / 2.0;
    const KaiserWindow window (9.0);

    std::vector<float> taps (static_cast<size_t> (roundUpToFour (numTaps)), 0.0f);
    auto sum = 0.0;
    for (int n = 0; n < numTaps; ++n)
    {
        const auto distance = n - centre; // never 0: the number of taps is even
        const auto tap = polySin (2.0 * pi * cutoff * distance) / (pi * distance) * window (distance / centre);
        taps[static_cast<size_t> (n)] = static_cast<float> (tap);
        sum += taps[static_cast<size_t> (n)];
    }

    const auto scale = static_cast<float> (1.0 / sum);
    for (auto& tap : taps)
        tap *= scale;
    return taps;
}
} // namespace

bool PolyphaseFir::design (int newPhases, int newChannels, int newTapsPerPhase)
{
    if (newPhases < 2 || newPhases > 64 || newTapsPerPhase < 4 || newTapsPerPhase > 1024)
        return false;

    phases = newPhases;
    channels = std::clamp (newChannels, 0, 16);
    paddedTaps = roundUpToFour (newTapsPerPhase);
    prototype = designPrototype (phases, phases * newTapsPerPhase);

    rows.assign (static_cast<size_t> (phases * paddedTaps), 0.0f);
    for (int p = 0; p < phases; ++p)
        for (int k = 0; k < newTapsPerPhase; ++k)
            rows[static_cast<size_t> (p * paddedTaps + k)] =
                prototype[static_cast<size_t> (p + k * phases)] * static_cast<float> (phases);

    const auto histories = static_cast<size_t> (channels);
    upHistory.assign (histories, { std::vector<float> (static_cast<size_t> (2 * paddedTaps), 0.0f), 0 });
    downHistory.assign (histories, { std::vector<float> (2 * prototype.size(), 0.0f), 0 });
    return true;
}

void PolyphaseFir::reset() noexcept
{
    for (auto* histories : { &upHistory, &downHistory })
        for (auto& history : *histories)
            std::fill (history.samples.begin(), history.samples.end(), 0.0f);
}

const float* PolyphaseFir::History::push (float newest) noexcept
{
    const auto length = static_cast<int> (samples.size() / 2);
    position = (position == 0 ? length : position) - 1;
    auto* const start = samples.data() + position;
    start[0] = start[length] = newest;
    return start;
}

void PolyphaseFir::upsample (const float* const* input, int numChannels, int numSamples, float* const* output) noexcept
{
    for (int c = 0; c < std::min (numChannels, channels); ++c)
    {
        auto& history = upHistory[static_cast<size_t> (c)];
        for (int i = 0; i < numSamples; ++i)
            multiplyRows (rows.data(), phases, paddedTaps, history.push (input[c][i]), output[c] + i * phases);
    }
}

void PolyphaseFir::downsample (const float* const* input,
                               int numChannels,
                               int numSamples,
                               float* const* output) noexcept
{
    const auto length = static_cast<int> (prototype.size());
    for (int c = 0; c < std::min (numChannels, channels); ++c)
    {
        auto& history = downHistory[static_cast<size_t> (c)];
        for (int i = 0; i < numSamples; ++i)
        {
            const float* newest = nullptr;
            for (int k = 0; k < phases; ++k)
                newest = history.push (input[c][i * phases + k]);
            multiplyRows (prototype.data(), 1, length, newest, output[c] + i);
        }
    }
}

} // namespace wrenamp::dsp
