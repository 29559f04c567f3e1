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
    0.1 s is a whole number of periods. */
inline std::complex<double> partial (const std::vector<float>& sound, double hz, double sampleRate = 48000.0)
{
    const auto length = static_cast<size_t> (sampleRate / 10.0);
    const auto omega = 2.0 * std::numbers::pi * hz / sampleRate;
    std::complex<double> sum;
    for (auto i = sound.size() - length; i < sound.size(); ++i)
        sum += std::polar (2.0 / static_cast<double> (length), -omega * static_cast<double> (i)) * double { sound[i] };
    return sum;
}

/** Detects clicks: returns the peak of the frequencies above 3.5 kHz, relative to the peak of the whole sound. Guitar
    notes have little energy above 3.5 kHz, and a click has much. */
inline float trebleRatio (const std::vector<float>& sound, double sampleRate = 48000.0)
{
    constexpr auto halfLength = 200;
    std::vector<float> highPass (2 * halfLength + 1);
    for (int i = -halfLength; i <= halfLength; ++i)
    {
        const auto angle = std::numbers::pi * i;
        const auto lowPass = i == 0 ? 7000.0 / sampleRate : std::sin (angle * 7000.0 / sampleRate) / angle;
        const auto window = 0.42 + 0.5 * std::cos (angle / halfLength) + 0.08 * std::cos (2.0 * angle / halfLength);
        highPass[static_cast<size_t> (i + halfLength)] = static_cast<float> (((i == 0 ? 1.0 : 0.0) - lowPass) * window);
    }

    auto treblePeak = 0.0f, peak = 0.0f;
    for (size_t start = 0; start + highPass.size() <= sound.size(); ++start)
    {
        auto sum = 0.0f;
        for (size_t i = 0; i < highPass.size(); ++i)
            sum += highPass[i] * sound[start + i];
        treblePeak = std::max (treblePeak, std::abs (sum));
        peak = std::max (peak, std::abs (sound[start]));
    }
    return treblePeak / peak;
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
        const auto secondsSincePluck = std::fmod (i / sampleRate, 0.25);
        const auto angle = 2.0 * std::numbers::pi * stringHz * i / sampleRate;
        const auto strings = std::sin (angle) + 0.5 * std::sin (2.0 * angle) + 0.4 * std::sin (3.0 * angle / 2.0);
        samples.push_back (static_cast<float> (0.3 * std::exp (-12.0 * secondsSincePluck) * strings
                                               + 0.05 * std::exp (-300.0 * secondsSincePluck) * noise (random)));
    }
    return samples;
}

} // namespace wrenamp::test
