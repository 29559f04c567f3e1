#pragma once

#include "library/PackEntry.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

using Choices = std::map<std::string, std::string>; // control name to value

using wrenamp::device::stepNumber;
using wrenamp::device::valueFor;

/** The gain knob of a device that was captured at several of its steps. */
struct Dial
{
    std::string name; // empty when the device has no such knob
    int steps = 0;    // its largest position
    double position = 0.0;
};

struct DialSettings
{
    double switchPoint = 0.5;    // where between two captured steps both have the same weight, 0 to 1
    double crossfadeWidth = 1.0; // part of the interval that is crossfaded, 0 to 1; 0 switches without a crossfade
    double gainPerStepDb = 0.05; // gain for each step beyond the captured ones
};

/** The captures that play at a position of the dial. */
struct DialPlan
{
    struct Candidate
    {
        int file; // index into the device's files
        double step;

        bool operator== (const Candidate&) const = default;
    };

    std::vector<Candidate> candidates;     // captures that match the other controls, ascending, one for each step
    std::vector<double> capturedSteps;     // of all matching captures, also of those removed from `candidates`
    std::array<int, 2> indices { -1, -1 }; // the candidates below and above the position
    std::array<int, 2> files { -1, -1 };   // their files; -1 when no capture matches
    double weight = 0.0;                   // of the upper one
    double gainBeyondStepsDb = 0.0;        // gain for a position beyond the captured steps

    void moveTo (double position, const DialSettings& settings);

    /** Plays this candidate alone. */
    void snapTo (int index);
};

/** Finds the captures that match the options. For a device without a dial, `dialName` is empty and the plan holds at
    most one capture. For a device with a dial, call `moveTo` next. */
DialPlan planDial (const wrenamp::device::PackEntry& entry, const Choices& choices, const std::string& dialName);

/** The capture files for the two sides of the crossfade. */
struct SidePlan
{
    std::array<int, 2> files { -1, -1 };
    double weight = 0.0; // of side 1
};

/** Assigns the two captures to the sides. Candidates alternate between the sides: when the dial moves into the next
    interval, the capture that both intervals share stays on its side. */
SidePlan sidesOf (const DialPlan& plan);

} // namespace mossgate::rigplayer
