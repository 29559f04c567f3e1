#include "dsp/Resample.h"

#include "dsp/KaiserWindow.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>
#include <unordered_map>

namespace wrenamp::dsp
{

namespace
{
/** Windowed-sinc filters, one for each fractional position between two input samples. Between common sample rates only
    a few positions occur, so the filters are cached. */
class SincKernel
{
public:
    SincKernel (int newHalfWidth, double beta, double newCutoff)
        : halfWidth (newHalfWidth), cutoff (newCutoff), window (beta), taps (static_cast<size_t> (2 * halfWidth))
    {
    }

    /** Returns the taps for the input samples from `halfWidth - 1` before to `halfWidth` after a position.
        `fractionSteps` is the fractional part of the position, in steps of `resolution`. */
    const double* at (std::uint32_t fractionSteps)
    {
        const auto found = cache.find (fractionSteps);
        if (found != cache.end())
            return found->second.data();

        design (fractionSteps * resolution);
        constexpr size_t mostValues = 1 << 20;
        return cache.size() * taps.size() < mostValues ? cache.emplace (fractionSteps, taps).first->second.data()
                                                       : taps.data();
    }

    // Small enough to be inaudible, but larger than the rounding errors of a position: equal fractions share a filter.
    static constexpr double resolution = 0x1p-31;

private:
    void design (double fraction)
    {
        constexpr auto pi = std::numbers::pi;
        auto sum = 0.0;
        for (int i = 0; i < 2 * halfWidth; ++i)
        {
            const auto distance = fraction + halfWidth - 1 - i;
            auto tap =
                std::abs (distance) < 1e-12 ? 2.0 * cutoff : std::sin (2.0 * pi * cutoff * distance) / (pi * distance);
            tap *= std::abs (distance) < halfWidth ? window (distance / halfWidth) : 0.0;
            taps[static_cast<size_t> (i)] = tap;
            sum += tap;
        }
        for (auto& tap : taps)
            tap = sum == 0.0 ? 0.0 : tap / sum;
    }

    int halfWidth;
    double cutoff;
    KaiserWindow window;
    std::vector<double> taps;
    std::unordered_map<std::uint32_t, std::vector<double>> cache;
};

double dotProduct (const double* taps, const float* samples, int count) noexcept
{
    double sums[4] = {}; // four independent sums: in a single one, each addition waits for the last
    int i = 0;
    for (; i + 4 <= count; i += 4)
        for (int k = 0; k < 4; ++k)
            sums[k] += taps[i + k] * samples[i + k];
    for (; i < count; ++i)
        sums[0] += taps[i] * samples[i];
    return (sums[0] + sums[1]) + (sums[2] + sums[3]);
}
} // namespace

std::vector<float>
resample (const float* input, int count, double fromRate, double toRate, const ResampleQuality& quality)
{
    constexpr auto longestOutput = 1 << 24;
    const auto ratio = toRate / fromRate;
    if (input == nullptr || count <= 0 || ! std::isfinite (fromRate) || ! std::isfinite (toRate) || fromRate <= 0.0
        || toRate <= 0.0 || ! std::isfinite (ratio) || ratio <= 0.0 || count * ratio >= longestOutput + 0.5
        || quality.halfWidth > 4096 || quality.kaiserBeta > 53.0)
        return {};

    const auto length = std::max (1, static_cast<int> (std::lround (count * ratio)));
    const auto halfWidth = std::max (1, quality.halfWidth);
    if ((length - 0.5) / ratio + halfWidth + 2.0 >= std::numeric_limits<int>::max())
        return {};

    const auto cutoff = quality.cutoff > 0.0 && quality.cutoff <= 1.0 ? quality.cutoff : 0.95;
    SincKernel kernel (
        halfWidth, quality.kaiserBeta >= 0.0 ? quality.kaiserBeta : 8.0, 0.5 * std::min (ratio, 1.0) * cutoff);

    std::vector<float> output (static_cast<size_t> (length));
    for (int i = 0; i < length; ++i)
    {
        const auto position = (i + 0.5) / ratio - 0.5;
        const auto before = std::floor (position);
        const auto* const taps =
            kernel.at (static_cast<std::uint32_t> (std::lround ((position - before) / SincKernel::resolution)));

        const auto first = static_cast<int> (before) - halfWidth + 1;
        const auto from = std::max (first, 0), to = std::min (first + 2 * halfWidth, count);
        if (from < to)
            output[static_cast<size_t> (i)] =
                static_cast<float> (dotProduct (taps + (from - first), input + from, to - from));
    }
    return output;
}

} // namespace wrenamp::dsp
