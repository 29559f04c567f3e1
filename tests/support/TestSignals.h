#pragma once

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <random>
#include <vector>

namespace wrenamp::test
{

inline std::vector<float> sine (double hz, double peak, int numSamples, double sampleRate = 48000.0)
{
    std::vector<float> samples;
    samples.reserve (static_cast<size_t> (numSamples));
    for (int i = 0; i < numSamples; ++i)
        samples.push_back (static_cast<float> (peak * std::sin (2.0 * std::numbers::pi * hz * i / sampleRate)));
    return samples;
}

/** Returns amplitude and phase of one frequency in the last 0.1 s of the sound. `hz` must be a multiple of 10, so that
    this is a whole number of periods. */
inline std::complex<double> partial (const std::vector<float>& sound, double hz, double sampleRate = 48000.0)
{
    const auto length = static_cast<size_t> (sampleRate / 10.0);
    const auto omega = 2.0 * std::numbers::pi * hz / sampleRate;
    std::complex<double> sum;
    for (auto i = sound.size() - length; i < sound.size(); ++i)
        sum += std::polar (2.0 / static_cast<double> (length), -omega * static_cast<double> (i)) * double { sound[i] };
    return sum;
}

/** Returns the peak above 3.5 kHz, relative to the peak of the whole sound. A click raises it, because guitar notes
    have little energy there. */
inline float trebleShare (const std::vector<float>& sound, double sampleRate = 48000.0)
{
    constexpr auto halfLength = 200;
    std::vector<float> highPass (2 * halfLength + 1);
    for (int i = -halfLength; i <= halfLength; ++i)
    {
        const auto angle = std::numbers::pi * i;
        const auto low = i == 0 ? 7000.0 / sampleRate : std::sin (angle * 7000.0 / sampleRate) / angle;
        const auto window = 0.42 + 0.5 * std::cos (angle / halfLength) + 0.08 * std::cos (2.0 * angle / halfLength);
        highPass[static_cast<size_t> (i + halfLength)] = static_cast<float> (((i == 0 ? 1.0 : 0.0) - low) * window);
    }

    auto treble = 0.0f, loudest = 0.0f;
    for (size_t from = 0; from + highPass.size() <= sound.size(); ++from)
    {
        auto sum = 0.0f;
        for (size_t i = 0; i < highPass.size(); ++i)
            sum += highPass[i] * sound[from + i];
        treble = std::max (treble, std::abs (sum));
        loudest = std::max (loudest, std::abs (sound[from]));
    }
    return treble / loudest;
}

/** Two guitar strings, plucked four times a second, with some noise from the pick. Peaks are near -6 dBFS. */
inline std::vector<float> plucked (int numSamples, double stringHz = 110.0, double sampleRate = 48000.0)
{
    std::mt19937 random (static_cast<unsigned> (stringHz));
    std::uniform_real_distribution<double> noise (-1.0, 1.0);
    std::vector<float> samples;
    samples.reserve (static_cast<size_t> (numSamples));
    for (int i = 0; i < numSamples; ++i)
    {
        const auto sincePluck = std::fmod (i / sampleRate, 0.25);
        const auto angle = 2.0 * std::numbers::pi * stringHz * i / sampleRate;
        const auto strings = std::sin (angle) + 0.5 * std::sin (2.0 * angle) + 0.4 * std::sin (3.0 * angle / 2.0);
        samples.push_back (static_cast<float> (0.3 * std::exp (-12.0 * sincePluck) * strings
                                               + 0.05 * std::exp (-300.0 * sincePluck) * noise (random)));
    }
    return samples;
}

} // namespace wrenamp::test
