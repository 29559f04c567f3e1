#include "panel/effects/OctaveWindow.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace wrenamp
{
namespace
{

constexpr double lowestHz = 15.0, highestHz = 600.0;

float loudest (std::span<const float> samples)
{
    auto peak = 0.0f;
    for (const auto sample : samples)
        peak = std::max (peak, std::abs (sample));
    return peak;
}

/** Returns the positions of the rising zero crossings. Noise around zero is ignored: the signal must first have been
    clearly negative. */
std::vector<double> risingCrossings (std::span<const float> signal, float peak)
{
    std::vector<double> positions;
    auto armed = false;
    for (std::size_t i = 0; i + 1 < signal.size(); ++i)
    {
        armed = armed || signal[i] < -0.2f * peak;
        if (! armed || signal[i] >= 0.0f || signal[i + 1] < 0.0f)
            continue;
        positions.push_back (static_cast<double> (i) - signal[i] / (signal[i + 1] - signal[i]));
        armed = false;
    }
    return positions;
}

/** Returns the median distance between the last few crossings. */
double periodOf (std::span<const double> crossings)
{
    std::vector<double> periods;
    for (auto i = crossings.size() - 1; i > 0 && periods.size() < 4; --i)
        periods.push_back (crossings[i] - crossings[i - 1]);
    std::sort (periods.begin(), periods.end());
    const auto middle = periods.size() / 2;
    return periods.size() % 2 == 0 ? (periods[middle - 1] + periods[middle]) / 2.0 : periods[middle];
}

/** Returns the newest crossing that has room for two periods and whose half-wave is about as high as the highest one. A
    wave may cross zero several times in a period: without the comparison the picture would jump between these
    crossings. */
std::optional<double> findTriggerPoint (std::span<const float> signal, std::span<const double> crossings, double period)
{
    struct Candidate
    {
        double position;
        float strength;
    };
    std::vector<Candidate> candidates; // newest first
    const auto last = static_cast<double> (signal.size()) - 1.0;
    for (auto i = crossings.size(); i > 0 && candidates.size() < 4; --i)
    {
        const auto position = crossings[i - 1];
        if (position - period / 8.0 < 0.0)
            break;
        if (position + period * 15.0 / 8.0 > last)
            continue;
        const auto from = signal.begin() + static_cast<std::ptrdiff_t> (position);
        const auto to = signal.begin() + static_cast<std::ptrdiff_t> (std::min (position + period / 2.0, last)) + 1;
        candidates.push_back ({ position, *std::max_element (from, to) });
    }
    const auto weaker = [] (const Candidate& a, const Candidate& b) { return a.strength < b.strength; };
    const auto strongest = std::max_element (candidates.begin(), candidates.end(), weaker);
    for (const auto& candidate : candidates)
        if (candidate.strength >= 0.9f * strongest->strength)
            return candidate.position;
    return {};
}

} // namespace

std::optional<OctaveWindow> findOctaveWindow (std::span<const float> added, double sampleRate)
{
    const auto peak = loudest (added);
    if (added.size() < 64 || sampleRate <= 0.0 || peak <= 1.0e-4f)
        return {};
    const auto crossings = risingCrossings (added, peak);
    if (crossings.size() < 3)
        return {};

    const auto period = periodOf (crossings);
    const auto playedHz = 2.0 * sampleRate / period; // an octave above the added signal
    if (playedHz < lowestHz || playedHz > highestHz)
        return {};
    if (const auto position = findTriggerPoint (added, crossings, period))
        return OctaveWindow { *position - period / 8.0, 2.0 * period, playedHz };
    return {};
}

} // namespace wrenamp
