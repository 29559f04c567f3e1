#include "analysis/StringCandidates.h"

#include "analysis/StiffString.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace wrenamp::analysis
{
namespace
{

constexpr std::size_t mostClaims = 128;

/** The source that already explains a frequency. If there are several, the last in this order counts. */
enum class Claim
{
    none,
    byHum, // or by another steady tone
    byString
};

/** The frequencies that hum, steady tones and lower strings already explain. */
class ClaimedFrequencies
{
public:
    explicit ClaimedFrequencies (double segmentSeconds) : resolutionHz (1.5 / segmentSeconds) {}

    void add (double hz, Claim claim)
    {
        if (list.size() < mostClaims)
            list.push_back ({ hz, claim });
    }

    Claim claimAt (double hz) const noexcept
    {
        auto strongest = Claim::none;
        for (const auto& claimed : list)
            if (std::abs (hz - claimed.hz) < 0.002 * hz + resolutionHz)
                strongest = std::max (strongest, claimed.claim);
        return strongest;
    }

    bool isFree (double hz) const noexcept { return claimAt (hz) == Claim::none; }

private:
    struct ClaimedFrequency
    {
        double hz;
        Claim claim;
    };

    double resolutionHz;
    std::vector<ClaimedFrequency> list;
};

/** Fit of the fundamental and inharmonicity of a string that is updated with each new partial. */
class SeriesFit
{
public:
    void add (int harmonic, double hz, double sigma) noexcept
    {
        const auto x = 0.5 * harmonic * harmonic, y = std::log (hz / harmonic), weight = 1.0 / (sigma * sigma);
        s += weight;
        sx += weight * x;
        sxx += weight * x * x;
        sy += weight * y;
        sxy += weight * x * y;

        const auto squares = sxx + inharmonicityWeight, products = sxy + inharmonicityWeight * typicalInharmonicity;
        const auto determinant = s * squares - sx * sx;
        inharmonicity = std::clamp ((s * products - sx * sy) / determinant, 0.0, largestInharmonicity);
        logF0 = (squares * sy - sx * products) / determinant;
        varLogF0 = squares / determinant;
        covariance = -sx / determinant;
        varInharmonicity = s / determinant;
    }

    double predictHz (int harmonic) const noexcept
    {
        return harmonic * std::exp (logF0) * std::sqrt (1.0 + inharmonicity * harmonic * harmonic);
    }

    double sigmaOf (int harmonic) const noexcept
    {
        const auto x = 0.5 * harmonic * harmonic;
        return std::sqrt (std::max (0.0, varInharmonicity * x * x + 2.0 * covariance * x + varLogF0));
    }

private:
    double s = 0.0, sx = 0.0, sxx = 0.0, sy = 0.0, sxy = 0.0;
    double logF0 = 0.0, inharmonicity = 0.0, varLogF0 = 0.0, covariance = 0.0, varInharmonicity = 0.0;
};

/** Returns the frequency of the strongest suitable peak in the range, or 0. */
template <typename Condition>
double strongestPeak (const SegmentSpectrum& spectrum, double lowHz, double highHz, Condition isSuitable)
{
    SegmentSpectrum::Peak strongest { 0.0, 0.0 };
    for (const auto& peak : spectrum.peaks)
        if (peak.freqHz >= lowHz && peak.freqHz <= highHz && peak.amplitude >= spectrum.peakThreshold
            && peak.amplitude > strongest.amplitude && isSuitable (peak.freqHz))
            strongest = peak;
    return strongest.freqHz;
}

/** Returns the frequency of the peak in the range that is closest to the target, at most a semitone away, or 0. */
double closestPeak (const SegmentSpectrum& spectrum, double lowHz, double highHz, double targetHz)
{
    auto closestHz = 0.0, leastCents = std::numeric_limits<double>::infinity();
    for (const auto& peak : spectrum.peaks)
    {
        if (peak.freqHz < lowHz || peak.freqHz > highHz || peak.amplitude < spectrum.peakThreshold)
            continue;
        const auto cents = std::abs (centsBetween (peak.freqHz, targetHz));
        if (cents < leastCents)
        {
            closestHz = peak.freqHz;
            leastCents = cents;
        }
    }
    return leastCents <= 100.0 ? closestHz : 0.0;
}

/** Returns the fundamental that follows from the string's second harmonic, or 0. The fundamental itself may be too weak
    for a peak. */
double fundamentalFromSecondHarmonic (const SegmentSpectrum& spectrum,
                                      const StringTargets& targets,
                                      const ClaimedFrequencies& claimed,
                                      int string)
{
    const auto targetOf = [&] (int i) { return targets.hz[static_cast<std::size_t> (i)]; };
    const auto octave = 2.0 * targetOf (string);
    const auto lowHz = octave * std::exp2 (-1.1 / 12.0), highHz = octave * std::exp2 (1.1 / 12.0);
    for (int other = 0; other < targets.count; ++other)
        if (other != string && targetOf (other) >= lowHz && targetOf (other) <= highHz)
            return 0.0; // a peak there would belong to the other string

    const auto isSuitable = [&] (double hz)
    { return claimed.isFree (hz) && ! isNearMainsHarmonic (hz, 1.0 / spectrum.seconds()); };
    const auto secondHz = strongestPeak (spectrum, lowHz, highHz, isSuitable);
    return 0.5 * secondHz * std::sqrt ((1.0 + typicalInharmonicity) / (1.0 + 4.0 * typicalInharmonicity));
}

/** Returns a candidate whose series holds only the fundamental. `position` counts the strings from low to high. */
StringTrack findFundamental (const SegmentSpectrum& spectrum,
                             const StringTargets& targets,
                             const ClaimedFrequencies& claimed,
                             int position)
{
    const auto stringAt = [&] (int i) { return targets.order[static_cast<std::size_t> (i)]; };
    const auto targetAt = [&] (int i) { return targets.hz[static_cast<std::size_t> (stringAt (i))]; };
    const auto target = targetAt (position);

    // Search 2.2 semitones to each side, but no further than halfway to the next string.
    StringTrack found;
    found.lowHz = target * std::exp2 (-2.2 / 12.0);
    found.highHz = target * std::exp2 (2.2 / 12.0);
    if (position > 0)
        found.lowHz = std::max (found.lowHz, std::sqrt (target * targetAt (position - 1)));
    if (position + 1 < targets.count)
        found.highHz = std::min (found.highHz, std::sqrt (target * targetAt (position + 1)));

    const auto isFree = [&] (double peakHz) { return claimed.isFree (peakHz); };
    auto hz = strongestPeak (spectrum, found.lowHz, found.highHz, isFree);
    if (hz == 0.0)
        hz = fundamentalFromSecondHarmonic (spectrum, targets, claimed, stringAt (position));
    if (hz > 0.0)
    {
        found.kind = CandidateKind::Own;
        found.seriesHz = { hz };
        return found;
    }

    // All peaks in the range are claimed. The string may still be ringing behind one of them.
    hz = closestPeak (spectrum, found.lowHz, found.highHz, target);
    if (hz > 0.0)
    {
        found.kind = CandidateKind::Shared;
        found.humOnly = claimed.claimAt (hz) == Claim::byHum;
        found.seriesHz = { hz };
    }
    return found;
}

/** Adds the higher partials to the fundamental: the peak nearest to each prediction, or else the prediction itself. */
void addHigherPartials (std::vector<double>& seriesHz, const SegmentSpectrum& spectrum, double bandTopHz)
{
    const auto fundamentalHz = seriesHz.front();
    const auto length = std::clamp (static_cast<int> (bandTopHz / fundamentalHz), 1, StringTrack::longestSeries);

    SeriesFit fit;
    fit.add (1, fundamentalHz, 0.1 / (fundamentalHz * spectrum.seconds()));
    for (int k = 2; k <= length; ++k)
    {
        const auto expectedHz = fit.predictHz (k);
        auto distance = std::max (0.6 / spectrum.seconds(), 2.5 * expectedHz * fit.sigmaOf (k));
        const SegmentSpectrum::Peak* nearest = nullptr;
        for (const auto& peak : spectrum.peaks)
            if (peak.amplitude > 3.0 * spectrum.noiseAmplitude && std::abs (peak.freqHz - expectedHz) < distance)
            {
                distance = std::abs (peak.freqHz - expectedHz);
                nearest = &peak;
            }

        seriesHz.push_back (nearest != nullptr ? nearest->freqHz : expectedHz);
        if (nearest != nullptr)
            fit.add (k, nearest->freqHz, 0.4 / (nearest->freqHz * spectrum.seconds()));
    }
}

} // namespace

StringTracks findStrings (const SegmentSpectrum& spectrum,
                          const StringTargets& targets,
                          const HumModel& hum,
                          const std::array<double, mostStrings>& steadyHz)
{
    const auto bandTopHz = targets.bandTopHz (spectrum.rate);
    ClaimedFrequencies claimed (spectrum.seconds());
    for (int k = 1; k <= HumModel::mostHarmonics; ++k)
        if (hum.hasHarmonic (k))
            claimed.add (k * hum.humHz, Claim::byHum);
    for (const auto hz : steadyHz)
        for (int k = 1; hz > 0.0 && k * hz <= bandTopHz; ++k)
            claimed.add (k * hz, Claim::byHum);

    // From low to high, because the partials of a string may coincide with higher strings.
    StringTracks strings;
    for (int position = 0; position < targets.count; ++position)
    {
        auto& found = strings[static_cast<std::size_t> (targets.order[static_cast<std::size_t> (position)])];
        found = findFundamental (spectrum, targets, claimed, position);
        if (found.kind == CandidateKind::None)
            continue;

        addHigherPartials (found.seriesHz, spectrum, bandTopHz);
        for (const auto hz : found.seriesHz)
            claimed.add (hz, Claim::byString);
    }
    return strings;
}

} // namespace wrenamp::analysis
