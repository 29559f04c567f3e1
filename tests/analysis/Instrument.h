#pragma once

#include "analysis/Pitch.h"
#include "analysis/Tuner.h"
#include "support/TestSignals.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdint>
#include <functional>
#include <numbers>
#include <vector>

/** Test signals for the tuner, and a test bench that plays them to it as an audio device would. */
namespace wrenamp::analysis::test
{

inline double noteHz (double note)
{
    return noteToHz (note, 440.0);
}

struct Pluck
{
    double hz;
    double startSeconds = 0.0;
    double level = 0.1;
    double inharmonicity = 0.0;    // real strings: about 0.0001
    double dampingPerSecond = 0.6; // of the fundamental, in nepers; higher partials decay faster
    double position = 0.14;        // where the string is plucked, as a fraction of its length
};

/** Adds a plucked string to the sound. It rings until the end. */
inline void pluck (std::vector<float>& sound, double sampleRate, const Pluck& string)
{
    for (int k = 1; k <= 40; ++k)
    {
        const auto hz = k * string.hz * std::sqrt ((1.0 + string.inharmonicity * k * k) / (1.0 + string.inharmonicity));
        if (hz > std::min (6000.0, 0.45 * sampleRate))
            break;

        const auto damping = string.dampingPerSecond * (1.0 + 0.02 * k * k);
        const auto next = std::polar (std::exp (-damping / sampleRate), twoPi * hz / sampleRate);
        std::complex<double> partial { string.level * std::sin (k * std::numbers::pi * string.position) / k };

        const auto attack = 0.002 * sampleRate;
        const auto start = static_cast<std::size_t> (string.startSeconds * sampleRate);
        for (auto i = start; i < sound.size(); ++i, partial *= next)
            sound[i] += static_cast<float> (partial.imag() * std::min (1.0, static_cast<double> (i - start) / attack));
    }
}

inline std::vector<float> silence (double seconds, double sampleRate)
{
    return std::vector<float> (static_cast<std::size_t> (seconds * sampleRate));
}

inline std::vector<float> sine (double hz, double level, double seconds, double sampleRate = 48000.0)
{
    return wrenamp::test::sine (hz, level, static_cast<int> (seconds * sampleRate), sampleRate);
}

/** Feeds the tuner with blocks, as an audio device does, and calls tick() 30 times per second of sound. */
struct TunerBench
{
    explicit TunerBench (double rate = 48000.0) : sampleRate (rate) {}

    void feed (
        const std::vector<float>& sound, const std::function<void()>& afterTick = [] {})
    {
        std::size_t position = 0;
        while (position < sound.size())
        {
            ++numTicks;
            const auto end =
                static_cast<std::uint64_t> (std::llround (static_cast<double> (numTicks) * sampleRate / 30.0));
            while (ring.written() < end && position < sound.size())
            {
                const auto block = std::min<std::size_t> ({ 128, sound.size() - position, end - ring.written() });
                ring.write (sound.data() + position, static_cast<int> (block));
                position += block;
            }
            tuner.tick (
                settings, isActive, sampleRate, startMs + static_cast<std::uint32_t> (numTicks * 1000 / 30), ring);
            afterTick();
        }
    }

    double sampleRate;
    bool isActive = true;
    std::uint32_t startMs = 0xffffff00u; // lets the counter wrap around after 0.26 s
    std::uint64_t numTicks = 0;
    analysis::Tuner::Settings settings;
    analysis::AnalysisRing ring;
    analysis::Tuner tuner;
};

} // namespace wrenamp::analysis::test
