#pragma once

#include "cabir/Cab.h"
#include "cabir/Maths.h"

namespace cabir::synth
{

/** A position or direction. The origin is the centre of the cabinet's front; z points towards the listener. */
struct Vector
{
    double x = 0.0;
    double y = 0.0;
    double z = 0.0;

    Vector operator- (const Vector& other) const { return { x - other.x, y - other.y, z - other.z }; }
    double length() const { return std::sqrt (x * x + y * y + z * z); }
};

/** Position and direction of a microphone. */
struct MicFrame
{
    Vector position;
    Vector axis; // unit vector
};

/** Returns the microphone's position and direction in the design. */
MicFrame placedMicrophone (const Cab&);
/** Returns the microphone's position and direction in the cabinet-model text. */
MicFrame sectionMicrophone (const Cab&);

/** Distance and angle of a source as seen from a microphone. */
struct Direction
{
    double distance = 1.0;
    double cosine = 1.0;  // of the angle to the microphone's axis
    double offAxis = 0.0; // weight of the off-axis loss: 0 in front, 4 at 90 degrees, 6 behind

    /** `relative` is the vector from the microphone to the source. */
    Direction (const MicFrame&, const Vector& relative);
};

/** The properties of a microphone at one frequency. */
struct MicResponse
{
    Complex proximity;    // proximity effect for a source at 1 m
    double loss = 0.0;    // off-axis loss: a factor of e^-(loss * offAxis)
    bool figure8 = false; // otherwise a cardioid

    MicResponse (const Cab&, double hz);
};

/** Returns the microphone's response to a point source, without the attenuation and delay over the distance. */
Complex heard (const MicResponse&, const Direction&);

} // namespace cabir::synth
