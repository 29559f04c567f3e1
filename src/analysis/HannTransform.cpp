#include "analysis/HannTransform.h"

#include <algorithm>
#include <cmath>

namespace wrenamp::analysis
{
namespace
{

double hannWindow (int i, int length) noexcept
{
    return 0.5 - 0.5 * std::cos (fullTurn * i / length);
}

} // namespace

HannTransform::HannTransform()
{
    spectrum.reserve (largestSize);
    magnitude.reserve (largestSize / 2 + 1);
    for (int i = 0; i < largestSize / 2; ++i)
        twiddles.push_back (std::polar (1.0, -fullTurn * i / largestSize));
}

double HannTransform::transform (const float* samples, int length, int size)
{
    spectrum.assign (static_cast<std::size_t> (size), {});
    auto* data = spectrum.data();

    // In the order that the butterflies need: the bits of every position reversed.
    for (int i = 0, reversed = 0; i < size; ++i)
    {
        if (i < length)
            data[reversed] = samples[i] * hannWindow (i, length);

        auto bit = size >> 1;
        for (; (reversed & bit) != 0; bit >>= 1)
            reversed ^= bit;
        reversed |= bit;
    }

    for (int half = 1; half < size; half *= 2)
    {
        const auto stride = largestSize / (2 * half);
        for (auto* group = data; group != data + size; group += 2 * half)
            for (int i = 0; i < half; ++i)
            {
                // Written out: the library's product would look for infinities every time.
                const auto turn = twiddles[static_cast<std::size_t> (i * stride)], odd = group[half + i];
                const std::complex<double> turned { turn.real() * odd.real() - turn.imag() * odd.imag(),
                                                    turn.real() * odd.imag() + turn.imag() * odd.real() };
                group[half + i] = group[i] - turned;
                group[i] += turned;
            }
    }

    magnitude.resize (static_cast<std::size_t> (size / 2 + 1));
    std::transform (data, data + magnitude.size(), magnitude.begin(), [] (auto bin) { return std::abs (bin); });
    return 2.5 * size * std::log2 (size);
}

std::complex<double> hannBinAt (double hz, const float* samples, int length, double sampleRate)
{
    double real = 0.0, imaginary = 0.0;
    for (int i = 0; i < length; ++i)
    {
        const auto sample = samples[i] * hannWindow (i, length);
        const auto angle = fullTurn * std::fmod (hz * i / sampleRate, 1.0);
        real += sample * std::cos (angle);
        imaginary -= sample * std::sin (angle);
    }
    return { real, imaginary };
}

SpectralPeak interpolatePeak (const std::vector<double>& magnitude, int bin)
{
    const auto logAt = [&] (int k) { return std::log (magnitude[static_cast<std::size_t> (k)] + 1e-300); };
    const auto before = logAt (bin - 1), at = logAt (bin), after = logAt (bin + 1);

    const auto curvature = before - 2.0 * at + after;
    const auto offset = curvature < 0.0 ? std::clamp (0.5 * (before - after) / curvature, -0.5, 0.5) : 0.0;
    return { bin + offset, std::exp (at - 0.25 * (before - after) * offset) };
}

} // namespace wrenamp::analysis
