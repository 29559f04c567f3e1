#pragma once

#include "cabir/Microphone.h"

namespace cabir::synth
{

/** A rectangular room around the cabinet. */
struct RoomBox
{
    Vector low;  // the corner at the left, on the floor, behind the cabinet
    Vector high; // the one opposite

    explicit RoomBox (const Cab&);

    Vector size() const { return high - low; }
    double volume() const;
    double surface() const;
};

/** A loudspeaker mirrored in the walls. */
struct ImageSource
{
    Vector position;
    double facing = 1.0; // +1 radiates along z, -1 against it
    int wallOrder = 0;   // reflections off anything but the floor
    int floorOrder = 0;
};

/** The reflections of first and second order, except the one off the floor alone. */
std::vector<ImageSource> imageSources (const Vector& source, double facing, const RoomBox&);

/** The first kind's function of order one. */
double besselJ1 (double x);

/**
 * What the microphone hears of the images at one frequency, `startS` seconds after the sound has left. `coneSize` is
 * the moving cone's radius times the wave number.
 */
Complex
imageSum (const Cab&, const MicFrame&, double startS, const std::vector<ImageSource>&, double coneSize, double hz);

/** The spectrum of the room's decay for one absorption of its walls. */
std::vector<Complex> reverbTail (const Cab&, double absorption, std::size_t fftSize);

/** Numbers for a noise that belongs to these dimensions. */
std::uint32_t noiseSeed (std::initializer_list<double> dimensions);

/** The spectrum of a short noise of energy 1; the variant tells two noises of one cabinet apart. */
std::vector<Complex> noiseBurst (const Cab&, double decayMs, std::size_t fftSize, std::uint32_t variant);

} // namespace cabir::synth
