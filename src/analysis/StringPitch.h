#pragma once

#include "analysis/ClusterFitter.h"
#include "analysis/StringCandidates.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** How much each partial counts for the pitch of its string. Both halves of a segment use the weights of the whole, so
    that their pitches can be compared. */
struct HarmonicWeights
{
    // Both by harmonic number
    std::array<double, StringTrack::longestSeries + 1> harmonicPower {}; // the weight; 0: the harmonic is not used
    std::array<bool, StringTrack::longestSeries + 1> harmonicShared {};  // another string may have a partial there
    bool maskedPitchFit = false; // shared harmonics are replaced by a prediction from the other harmonics
};

HarmonicWeights weighHarmonics (const SegmentSpectrum&, const StringTracks&, const std::vector<Partial>&, int string);

struct StringPitch
{
    double omega, sigmaCents;
};

/** Returns the weighted mean of the pitches that the partials of a string give. If there are no weights, returns the
    pitch of the fundamental. */
StringPitch stringPitch (const std::vector<Partial>&, const HarmonicWeights&, const Partial& fundamental);

} // namespace wrenamp::analysis
