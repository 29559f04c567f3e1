#pragma once

#include "library/PackEntry.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

using Choices = std::map<std::string, std::string>; // option group to value

/** The number of a value text of one to six digits, white space around it aside; -1 for any other text. */
int stepNumber (const std::string& value);

/** Where a dial stands between the captured steps. */
struct DialPlan
{
    struct Candidate
    {
        int file; // index into the device's files
        double step;
    };

    std::vector<Candidate> candidates;     // the captures that suit the other options, ascending, one for each step
    std::array<int, 2> indices { -1, -1 }; // the candidates below and above the position
    std::array<int, 2> files { -1, -1 };   // their files; both -1 when nothing suits
    double fraction = 0.0;                 // weight of the upper one
    double excessDb = 0.0;                 // how far the position lies beyond the captured steps

    bool hasPair() const { return files[0] >= 0; }

    /** The same place with one captured step alone. */
    DialPlan snappedTo (int index) const;

    /** The candidate with the larger weight. */
    int nearerIndex() const { return indices[fraction >= 0.5 ? 1 : 0]; }
};

/** What a dial position means for the two sides. Neighbouring intervals of the dial share a file on the same side, so
    that turning the dial exchanges one capture at a time. */
struct SidePlan
{
    std::array<int, 2> files { -1, -1 };
    double weight = 0.0; // of side 1
};

SidePlan sidesOf (const DialPlan& plan);

struct DialSettings
{
    double switchPoint = 0.5;
    double crossfadeWidth = 1.0;
    double excessSlopeDb = 0.05; // for each step beyond the captured ones
};

DialPlan planDial (const wrenamp::device::PackEntry& entry,
                   const Choices& choices,
                   const std::string& dialName, // empty for a device without a dial
                   double position,
                   const DialSettings& settings);

} // namespace mossgate::rigplayer
