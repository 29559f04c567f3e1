#pragma once

#include "cabir/Cab.h"
#include "cabir/Maths.h"

namespace cabir::synth
{

/** The front of the cabinet is the plane z = 0, its centre the origin; z points towards the listener. */
struct Vector
{
    double x = 0.0;
    double y = 0.0;
    double z = 0.0;

    Vector operator- (const Vector& other) const { return { x - other.x, y - other.y, z - other.z }; }
    double length() const { return std::sqrt (x * x + y * y + z * z); }
};

/** Where a microphone stands and where it looks. */
struct MicFrame
{
    Vector position;
    Vector axis; // of length 1
};

/** The microphone as the design places it. */
MicFrame placedMicrophone (const Cab&);
/** The microphone as the cabinet's own text places it. */
MicFrame sectionMicrophone (const Cab&);

/** How a source stands to a microphone, whatever the frequency. */
struct Direction
{
    double distance = 1.0;
    double cosine = 1.0;  // of the angle to the axis
    double offAxis = 0.0; // weight of the loss off the axis: 0 in front, 4 at 90 degrees, 6 behind

    /** `relative` leads from the microphone to the source. */
    Direction (const MicFrame&, const Vector& relative);
};

/** What a microphone makes of one frequency, whatever the source. */
struct MicTone
{
    Complex proximity;    // for a source at one metre
    double loss = 0.0;    // off the axis: a factor of e^-(loss * offAxis)
    bool figure8 = false; // else a cardioid

    MicTone (const Cab&, double hz);
};

/** What the microphone makes of a point source, without the level and delay of the distance. */
Complex heard (const MicTone&, const Direction&);

} // namespace cabir::synth
