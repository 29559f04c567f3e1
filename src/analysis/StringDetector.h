#pragma once

#include "analysis/ClusterFitter.h"
#include "analysis/PolyReading.h"
#include "analysis/StringCandidates.h"
#include "analysis/StringPitch.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** The result for one string in one segment. */
struct MeasuredString
{
    StringReading reading;
    double damping = 0.0;    // decay of the fundamental, per second
    double steadyHz = 0.0;   // a steady tone that was mistaken for the string and may hide it; 0: none
    HarmonicWeights weights; // the reading's pitch was averaged with them
};

/** Detects the strings that are ringing, and measures them. Needs a segment whose partials have been fitted. */
struct StringDetector
{
    const SegmentSpectrum& spectrum;
    const StringTargets& targets;
    const HumModel& hum;
    const StringTracks& strings;
    const std::vector<Partial>& partials;
    const std::vector<Cluster>& clusters;
    ClusterFitter& fitter; // to fit the partials again without one string
    double floorAmplitude;
    double toleranceHz; // frequencies that are closer to each other count as equal

    /** Measures one string. For half a segment, `whole` is the measurement of the whole segment, otherwise nullptr. */
    MeasuredString measure (int string, const MeasuredString* whole) const;

private:
    std::array<double, mostStrings> stringLevels() const;
    bool isPresent (int string) const;
    const Partial* findFundamentalPartial (int string) const;

    // Reasons to reject the fundamental of a string
    bool isCovered (const Partial& fundamental) const;
    bool isSteadyTone (const Partial& fundamental) const;
    bool harmonicsConfirm (const Partial& fundamental) const;
    bool isHum (const Partial& fundamental) const;
    bool hasUnmeasuredHum() const;
    bool isOvertoneOfLower (const Partial& fundamental) const;
    bool isOffItsSeries (const Partial& fundamental) const;

    double hzOf (const Partial& partial) const noexcept { return spectrum.toHz (partial.omega); }
};

} // namespace wrenamp::analysis
