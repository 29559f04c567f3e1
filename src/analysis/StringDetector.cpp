#include "analysis/StringDetector.h"

#include "analysis/PartialFits.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace wrenamp::analysis
{
namespace
{

constexpr double steadyDamping = 0.125; // per second; strings decay faster

// In half a segment, the standard deviation of a measured frequency is 2^1.5 times as large.
constexpr double largestSigmaCents = 0.5, largestSigmaCentsOfHalf = 1.415;

} // namespace

MeasuredString StringDetector::measure (int string, const MeasuredString* whole) const
{
    const auto i = static_cast<std::size_t> (string);
    const auto target = targets.hz[i];
    const auto levels = stringLevels();

    MeasuredString result;
    auto& reading = result.reading;
    reading.targetHz = static_cast<float> (target);
    reading.levelDb = levels[i] > 0.0 ? static_cast<float> (20.0 * std::log10 (levels[i])) : -200.0f;

    const auto finish = [&] (ReadingState state)
    {
        reading.state = state;
        return result;
    };
    if (strings[i].kind == CandidateKind::None)
        return finish (ReadingState::None);

    // A string that shares its fundamental with another string may be ringing although it cannot be found.
    const auto isShared = strings[i].kind == CandidateKind::Shared;
    const auto notFound = isShared && ! strings[i].humOnly ? ReadingState::Ambiguous : ReadingState::None;

    const auto quietest = std::max (0.01 * *std::ranges::max_element (levels), 0.1 * floorAmplitude);
    if (levels[i] < quietest || (isShared && ! isPresent (string)))
        return finish (notFound);

    const auto* fundamental = findFundamentalPartial (string);
    if (fundamental == nullptr)
        return finish (notFound);
    if (isCovered (*fundamental))
        return finish (ReadingState::Ambiguous);
    if (isSteadyTone (*fundamental))
    {
        if (! isShared)
            result.steadyHz = hzOf (*fundamental);
        return finish (ReadingState::None);
    }
    if (isHum (*fundamental) || (! isShared && isOvertoneOfLower (*fundamental)))
        return finish (ReadingState::None);
    if (isOffItsSeries (*fundamental))
        return finish (notFound);

    // The harmonic numbers of the partials are only reliable near the target. Elsewhere, use the fundamental alone.
    const auto distance = std::abs (centsBetween (hzOf (*fundamental), target));
    const auto isNearTarget = distance <= 3.0 * fundamental->sigmaCents() + 100.0;
    if (whole != nullptr)
        result.weights = whole->weights;
    else if (isNearTarget)
        result.weights = weighHarmonics (spectrum, strings, partials, string);
    const auto pitch = isNearTarget ? stringPitch (partials, result.weights, *fundamental)
                                    : StringPitch { fundamental->omega, fundamental->sigmaCents() };

    const auto largestSigma = whole == nullptr ? largestSigmaCents : largestSigmaCentsOfHalf;
    if (pitch.sigmaCents > largestSigma * (result.weights.maskedPitchFit ? 2.0 : 1.0))
        return finish (ReadingState::None);

    const auto hz = spectrum.toHz (pitch.omega);
    result.damping = fundamental->decay * spectrum.rate;
    reading.cents = static_cast<float> (centsBetween (hz, target));
    reading.frequencyHz = static_cast<float> (hz);
    reading.sigmaCents = static_cast<float> (pitch.sigmaCents);
    return finish (std::abs (reading.cents) > 100.0f ? ReadingState::MeasuredFar : ReadingState::Measured);
}

/** Returns the level of each string: that of its fundamental or second harmonic, whichever is louder. */
std::array<double, mostStrings> StringDetector::stringLevels() const
{
    std::array<double, mostStrings> levels {};
    for (const auto& partial : partials)
        if (partial.owner >= 0 && partial.harmonic <= 2)
        {
            auto& level = levels[static_cast<std::size_t> (partial.owner)];
            level = std::max (level, partial.level (spectrum.segmentLength));
        }
    return levels;
}

/** Returns whether the fit is clearly worse without the string. */
bool StringDetector::isPresent (int string) const
{
    const auto isOwn = [&] (const Partial& partial) { return partial.owner == string; };
    auto refitted = partials;
    for (auto& partial : refitted)
        partial.active = ! isOwn (partial);

    double with = 0.0, without = 0.0, ownEnergy = 0.0;
    for (auto cluster : clusters)
    {
        const auto members = cluster.partialsIn (refitted);
        if (std::ranges::none_of (members, isOwn))
            continue;

        for (auto& member : members)
        {
            if (isOwn (member))
            {
                ownEnergy += fitter.energyOf (member, cluster);
            }
            else if (member.owner >= 0 && member.omegaPriorSigma > 0.0)
            {
                // Keep the partial near its expected frequency, so that it cannot take over the string's energy.
                member.omega = member.clampOmega (member.omegaPrior);
                member.omegaMin = std::max (member.omegaMin, member.omegaPrior - 3.0 * member.omegaPriorSigma);
                member.omegaMax = std::min (member.omegaMax, member.omegaPrior + 3.0 * member.omegaPriorSigma);
                member.amplitude = 0.0;
            }
        }

        with += cluster.residualEnergy;
        fitter.fitCluster (refitted, cluster, 20, false);
        without += cluster.residualEnergy;
    }
    return without - with > std::max (50.0 * spectrum.noiseVariance, 0.01 * ownEnergy);
}

/** Returns nullptr when the fundamental could not be measured or lies outside the string's search range. */
const Partial* StringDetector::findFundamentalPartial (int string) const
{
    const auto& found = strings[static_cast<std::size_t> (string)];
    for (const auto& partial : partials)
        if (partial.owner == string && partial.harmonic == 1 && std::isfinite (partial.omegaVariance)
            && hzOf (partial) >= 0.999 * found.lowHz && hzOf (partial) <= 1.001 * found.highHz)
            return &partial;
    return nullptr;
}

/** Returns whether another string has a partial at this frequency or is expected to have one. */
bool StringDetector::isCovered (const Partial& fundamental) const
{
    const auto hz = hzOf (fundamental);
    const auto covers = [&] (const Partial& other)
    {
        if (other.owner < 0 || other.owner == fundamental.owner)
            return false;
        const auto expectedHz = spectrum.toHz (other.omegaPrior);
        return std::abs (hz - hzOf (other)) < toleranceHz
               || (other.omegaPriorSigma > 0.0
                   && std::abs (hz - expectedHz) < 7.0 * expectedHz / centsPerLog + toleranceHz);
    };
    return std::ranges::any_of (partials, covers);
}

/** Returns whether the fundamental is hum or another steady tone, which no string produces. */
bool StringDetector::isSteadyTone (const Partial& fundamental) const
{
    const auto hz = hzOf (fundamental);
    return fundamental.decay * spectrum.rate < steadyDamping
           && (hum.isMeasuredHum (hz, toleranceHz) || isNearMainsHarmonic (hz, toleranceHz)
               || harmonicsConfirm (fundamental));
}

/** Returns whether the higher partials are exact, undamped multiples of the fundamental: then it is no string. */
bool StringDetector::harmonicsConfirm (const Partial& fundamental) const
{
    int numSteady = 0;
    for (const auto& partial : partials)
    {
        if (partial.harmonic < 2 || ! partial.isUsableFor (fundamental.owner) || partial.sigmaCents() > 0.5)
            continue;

        const auto cents = std::abs (std::log (partial.omega / (partial.harmonic * fundamental.omega))) * centsPerLog;
        if (cents > 3.0 * std::hypot (partial.sigmaCents(), fundamental.sigmaCents()) + 0.03
            || partial.decay * spectrum.rate >= steadyDamping)
            return false;
        ++numSteady;
    }
    return numSteady >= 2;
}

/** Returns whether the fundamental coincides with a harmonic of the hum. */
bool StringDetector::isHum (const Partial& fundamental) const
{
    const auto hz = hzOf (fundamental);
    return hum.isMeasuredHum (hz, toleranceHz) || (isNearMainsHarmonic (hz, toleranceHz) && hasUnmeasuredHum());
}

/** Returns whether there seems to be hum that was not measured: more than two peaks at harmonics of 50 or 60 Hz belong
    neither to a string nor to the measured hum.
*/
bool StringDetector::hasUnmeasuredHum() const
{
    const auto isUnexplained = [&] (double hz)
    {
        return ! hum.isMeasuredHum (hz, toleranceHz)
               && std::ranges::none_of (partials,
                                        [&] (const Partial& partial) {
                                            return partial.owner >= 0 && std::abs (hzOf (partial) - hz) <= toleranceHz;
                                        });
    };

    for (const auto mainsHz : { 50.0, 60.0 })
    {
        int count = 0;
        for (int k = 1; k <= HumModel::mostHarmonics && k * mainsHz <= targets.bandTopHz (spectrum.rate); ++k)
        {
            const auto isHarmonic = [&] (const SegmentSpectrum::Peak& peak)
            {
                return std::abs (peak.freqHz - k * mainsHz) < std::max (0.3 * k, toleranceHz)
                       && peak.amplitude >= spectrum.peakThreshold && isUnexplained (peak.freqHz);
            };
            if (std::ranges::any_of (spectrum.peaks, isHarmonic))
                ++count;
        }
        if (count > 2)
            return true;
    }
    return false;
}

/** Returns whether the fundamental is the second or third harmonic of a lower note that has other harmonics, too. */
bool StringDetector::isOvertoneOfLower (const Partial& fundamental) const
{
    const auto hasPeakAt = [&] (double wantedHz)
    {
        const auto reach = std::max (3.0 * wantedHz / centsPerLog, toleranceHz);
        const auto isPeak = [&] (const SegmentSpectrum::Peak& peak)
        { return peak.amplitude >= spectrum.peakThreshold && std::abs (peak.freqHz - wantedHz) <= reach; };
        const auto isOtherString = [&] (const Partial& partial) {
            return partial.owner >= 0 && partial.owner != fundamental.owner
                   && std::abs (hzOf (partial) - wantedHz) <= reach;
        };
        return wantedHz >= 18.0 && wantedHz <= targets.bandTopHz (spectrum.rate)
               && ! isNearMainsHarmonic (wantedHz, toleranceHz) && std::ranges::any_of (spectrum.peaks, isPeak)
               && std::ranges::none_of (partials, isOtherString);
    };
    const auto countPeaks = [&] (double lowerHz, std::initializer_list<int> harmonics)
    { return std::ranges::count_if (harmonics, [&] (int k) { return hasPeakAt (k * lowerHz); }); };

    const auto hz = hzOf (fundamental);
    return countPeaks (hz / 2.0, { 1, 3, 5 }) >= 2 || countPeaks (hz / 3.0, { 1, 2, 4, 5, 7 }) >= 2;
}

/** Returns whether the fundamental is too far from the frequency that the string's other partials predict. */
bool StringDetector::isOffItsSeries (const Partial& fundamental) const
{
    const auto fit = fitStringPartials (partials, fundamental);
    if (! fit.valid)
        return false;

    const auto relativeVariance = fundamental.omegaVariance / (fundamental.omega * fundamental.omega);
    const auto deviation = std::abs (std::log (fundamental.omega) - fit.logOfPartial (1)) * centsPerLog;
    return deviation > std::max (15.0, 3.0 * std::sqrt (fit.varianceOfPartial (1) + relativeVariance) * centsPerLog);
}

} // namespace wrenamp::analysis
