#pragma once

#include "analysis/ClusterFitter.h"
#include "analysis/StiffString.h"
#include "analysis/StringCandidates.h"

#include <vector>

namespace wrenamp::analysis
{

// The partials of all strings are fitted in several sweeps. Each sweep corrects the result of the previous one, groups
// the partials, and then fits one cluster after the other.

/** Returns the partials of the strings and of the hum, at the frequencies where the fits start. */
std::vector<Partial> listPartials (const SegmentSpectrum&, const StringTargets&, const HumModel&, const StringTracks&);

/** Moves partials back to their string's series if a fit has pulled them off it. */
void correctPartials (std::vector<Partial>&, const SegmentSpectrum&, const StringTargets&, const StringTracks&);

/** Sorts the partials by frequency and returns the groups that have to be fitted together. */
std::vector<Cluster> groupPartials (std::vector<Partial>&, const SegmentSpectrum&);

/** Fits the partials of one cluster. The frequencies that the other partials of each string predict serve as priors. */
void fitPartials (ClusterFitter&, std::vector<Partial>&, Cluster&, bool isFirstSweep);

/** Fits the fundamental and inharmonicity of a string to all its partials but `leftOut`. */
StiffStringFit fitStringPartials (const std::vector<Partial>&, const Partial& leftOut);

} // namespace wrenamp::analysis
