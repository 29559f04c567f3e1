#include "analysis/StringPitch.h"

#include "analysis/StiffString.h"

#include <algorithm>
#include <cmath>

namespace wrenamp::analysis
{
namespace
{

/** Returns whether the fundamental of a string may be hidden by another tone at this frequency. Ignores the strings
   that `partial` and `other` belong to. */
bool mayHideFundamental (double hz, const StringTracks& strings, const Partial& partial, const Partial& other)
{
    for (int string = 0; string < mostStrings; ++string)
    {
        const auto& found = strings[static_cast<std::size_t> (string)];
        if (string != partial.owner && string != other.owner && found.kind == CandidateKind::Shared && hz >= found.lowHz
            && hz <= found.highHz)
            return true;
    }
    return false;
}

/** Returns whether another string may have a partial at the same frequency, which would distort the measurement. */
bool isSharedHarmonic (const SegmentSpectrum& spectrum,
                       const StringTracks& strings,
                       const std::vector<Partial>& partials,
                       const Partial& partial)
{
    const auto isAtSameFrequency = [&] (double omega)
    { return std::abs (omega - partial.omega) <= 3.5 * spectrum.binStep; };
    for (const auto& other : partials)
    {
        if (other.owner < 0)
            continue;
        if (other.owner != partial.owner && isAtSameFrequency (other.omega))
            return true;

        // If a fundamental is hidden behind `other`, the partials of that string are multiples of the same frequency.
        const auto harmonic = std::max (1.0, std::round (partial.omega / other.omega));
        if (isAtSameFrequency (harmonic * other.omega)
            && mayHideFundamental (spectrum.toHz (other.omega), strings, partial, other))
            return true;
    }
    return false;
}

/** Fits the string to the partials that it shares with no other string. Returns an invalid fit when it shares none or
    all of its partials. */
StiffStringFit predictSharedHarmonics (const std::vector<Partial>& partials, const HarmonicWeights& weights, int string)
{
    auto anyShared = false;
    StiffStringPoints points;
    for (const auto& partial : partials)
    {
        if (! partial.isUsableFor (string))
            continue;
        if (weights.harmonicShared[static_cast<std::size_t> (partial.harmonic)])
            anyShared = true;
        else
            points.emplace_back (partial.harmonic, partial.omega, partial.omegaVariance);
    }
    return anyShared ? fitStiffString (points) : StiffStringFit {};
}

} // namespace

HarmonicWeights weighHarmonics (const SegmentSpectrum& spectrum,
                                const StringTracks& strings,
                                const std::vector<Partial>& partials,
                                int string)
{
    HarmonicWeights weights;
    for (const auto& partial : partials)
    {
        if (! partial.isUsableFor (string))
            continue;
        const auto k = static_cast<std::size_t> (partial.harmonic);
        const auto loudness = partial.harmonic * partial.level (spectrum.segmentLength);
        weights.harmonicPower[k] = loudness * loudness;
        weights.harmonicShared[k] = isSharedHarmonic (spectrum, strings, partials, partial);
    }
    weights.maskedPitchFit = predictSharedHarmonics (partials, weights, string).valid;
    return weights;
}

StringPitch
stringPitch (const std::vector<Partial>& partials, const HarmonicWeights& weights, const Partial& fundamental)
{
    const auto prediction = predictSharedHarmonics (partials, weights, fundamental.owner);

    double totalWeight = 0.0, weightedLogs = 0.0, weightedVariances = 0.0;
    for (const auto& partial : partials)
    {
        const auto k = static_cast<std::size_t> (partial.harmonic);
        const auto weight = weights.harmonicPower[k];
        if (! partial.isUsableFor (fundamental.owner) || weight <= 0.0)
            continue;

        double log, variance;
        if (weights.harmonicShared[k] && prediction.valid)
        {
            log = prediction.logOfPartial (partial.harmonic);
            variance = prediction.varianceOfPartial (partial.harmonic) + logVarianceOfCents (2.0);
        }
        else
        {
            log = std::log (partial.omega / partial.harmonic);
            variance = partial.omegaVariance / (partial.omega * partial.omega);
            if (partial.omegaPriorSigma > 0.0)
            {
                const auto expected = partial.omegaPrior / partial.omegaPriorSigma;
                variance = 1.0 / (1.0 / variance + expected * expected);
            }
        }

        totalWeight += weight;
        weightedLogs += weight * log;
        weightedVariances += weight * weight * variance;
    }

    if (totalWeight <= 0.0)
        return { fundamental.omega, fundamental.sigmaCents() };
    return { std::exp (weightedLogs / totalWeight), std::sqrt (weightedVariances) / totalWeight * centsPerLog };
}

} // namespace wrenamp::analysis
