#pragma once

#include "analysis/HumModel.h"
#include "analysis/SegmentSpectrum.h"
#include "analysis/StringTargets.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

enum class CandidateKind
{
    None,
    Own,   // a fundamental at a frequency of its own
    Shared // a fundamental that coincides with hum or with a lower string's partial
};

/** A string that may be ringing. */
struct StringTrack
{
    static constexpr int longestSeries = 40;

    CandidateKind kind = CandidateKind::None;
    bool humOnly = false;             // the kind is Shared because of hum, not because of another string
    double lowHz = 0.0, highHz = 0.0; // search range of the fundamental
    std::vector<double> seriesHz;     // frequencies of its partials, the fundamental first
};

using StringTracks = std::array<StringTrack, mostStrings>; // in the tuning's order

/** Looks for the fundamental of each string among the peaks of the spectrum, and follows its partials. `steadyHz` holds
    for each string the steady tone that an earlier pass has mistaken for it, or 0. */
StringTracks findStrings (const SegmentSpectrum&,
                          const StringTargets&,
                          const HumModel&,
                          const std::array<double, mostStrings>& steadyHz);

} // namespace wrenamp::analysis
