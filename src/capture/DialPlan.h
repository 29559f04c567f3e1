#pragma once

#include "library/PackEntry.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

using Choices = std::map<std::string, std::string>; // option group to value

using wrenamp::device::stepNumber;
using wrenamp::device::valueFor;

/** The control of a device that was captured at several steps. */
struct Dial
{
    std::string name; // empty when the device has none
    int steps = 0;    // its largest position
    double position = 0.0;
};

struct DialSettings
{
    double switchPoint = 0.5;    // where between two captured steps they sound equally loud, 0 to 1
    double crossfadeWidth = 1.0; // over how much of the way they blend; 0 is a switch
    double excessSlopeDb = 0.05; // for each step beyond the captured ones
};

/** Where a dial stands between the captured steps. */
struct DialPlan
{
    struct Candidate
    {
        int file; // index into the device's files
        double step;

        bool operator== (const Candidate&) const = default;
    };

    std::vector<Candidate> candidates;     // the captures that suit the other options, ascending, one for each step
    std::vector<double> capturedSteps;     // of all that suit, while candidates may be left out
    std::array<int, 2> indices { -1, -1 }; // the candidates below and above the position
    std::array<int, 2> files { -1, -1 };   // their files; -1 when nothing suits
    double fraction = 0.0;                 // weight of the upper one
    double excessDb = 0.0;                 // for a position beyond the captured steps

    void moveTo (double position, const DialSettings& settings);

    /** Leaves one candidate alone. */
    void snapTo (int index);
};

/** Finds the captures that suit the options. A device without a dial, whose name is empty then, has one at most; with a
    dial the plan still has to be moved to a position.
*/
DialPlan planDial (const wrenamp::device::PackEntry& entry, const Choices& choices, const std::string& dialName);

/** What the two sides are to play. */
struct SidePlan
{
    std::array<int, 2> files { -1, -1 };
    double weight = 0.0; // of side 1
};

/** Candidates take the sides in turn, so a dial that turns into the next interval keeps the capture they share. */
SidePlan sidesOf (const DialPlan& plan);

} // namespace mossgate::rigplayer
