#pragma once

#include "cabir/Microphone.h"

namespace cabir::synth
{

/** A rectangular room around the cabinet. */
struct RoomBox
{
    Vector low;  // the corner at the left, on the floor, behind the cabinet
    Vector high; // the opposite corner

    explicit RoomBox (const Cab&);

    Vector size() const { return high - low; }
    double volume() const;
    double surface() const;
};

/** An image source: the mirror image of a loudspeaker, which stands for its reflection off one or two surfaces. */
struct ImageSource
{
    Vector position;
    double facing = 1.0; // +1 radiates along z, -1 against it
    int wallOrder = 0;   // number of reflections off walls and ceiling
    int floorOrder = 0;  // number of reflections off the floor
};

/** Returns the reflections of first and second order, except the single one off the floor. */
std::vector<ImageSource> imageSources (const Vector& source, double facing, const RoomBox&);

/** Returns the Bessel function of the first kind and order 1. */
double besselJ1 (double x);

/** Returns the response from the image sources to the microphone at one frequency. `startS` is the travel time at which
    the response starts. `coneSize` is the wave number times the radius of the moving part of the cone. */
Complex
imageSum (const Cab&, const MicFrame&, double startS, const std::vector<ImageSource>&, double coneSize, double hz);

/** Returns the spectrum of the room's reverberation. `absorption` is the absorption coefficient of the walls. */
std::vector<Complex> reverbTail (const Cab&, double absorption, std::size_t fftSize);

/** Returns a hash of the dimensions, so that equal cabinets and rooms always get the same noise. */
std::uint32_t noiseSeed (std::initializer_list<double> dimensions);

/** Returns the spectrum of a decaying noise burst with energy 1. Each `variant` gives a cabinet a different noise. */
std::vector<Complex> noiseBurst (const Cab&, double decayMs, std::size_t fftSize, std::uint32_t variant);

} // namespace cabir::synth
