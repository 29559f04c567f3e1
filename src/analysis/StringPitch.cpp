#include "analysis/StringPitch.h"

#include "analysis/StiffString.h"

#include <algorithm>
#include <cmath>

namespace wrenamp::analysis
{
namespace
{

/** Returns whether another string may have a partial at the same frequency, which would distort the measurement. */
bool isSharedHarmonic (const SegmentSpectrum& spectrum,
                       const StringTracks& strings,
                       const std::vector<Partial>& partials,
                       const Partial& partial)
{
    const auto reach = 3.5 * spectrum.binStep;
    return std::any_of (partials.begin(),
                        partials.end(),
                        [&] (const Partial& other)
                        {
                            if (other.owner < 0)
                                return false;
                            if (other.owner != partial.owner && std::abs (other.omega - partial.omega) <= reach)
                                return true;

                            // A third string may be hidden: its fundamental may coincide with `other`, and one of its
                            // higher partials with `partial`.
                            const auto nearest = std::max (1.0, std::round (partial.omega / other.omega)) * other.omega;
                            if (std::abs (nearest - partial.omega) > reach)
                                return false;
                            const auto hz = spectrum.toHz (other.omega);
                            for (int hidden = 0; hidden < mostStrings; ++hidden)
                            {
                                const auto& found = strings[static_cast<std::size_t> (hidden)];
                                if (hidden != partial.owner && hidden != other.owner
                                    && found.kind == CandidateKind::Shared && hz >= found.lowHz && hz <= found.highHz)
                                    return true;
                            }
                            return false;
                        });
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
