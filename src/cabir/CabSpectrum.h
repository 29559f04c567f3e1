#pragma once

#include "cabir/Biquad.h"
#include "cabir/Cone.h"
#include "cabir/Room.h"

namespace cabir::synth
{

/**
 * The sound pressure that one microphone picks up from one cabinet, frequency by frequency. All that several
 * frequencies share is computed once; afterwards any number of threads may ask for bins.
 */
class CabSpectrum
{
public:
    /** The cabinet needs a driver; it is kept by reference. */
    CabSpectrum (const Cab&, std::size_t fftSize);

    /** For bins from 1 to half the size of the transform. */
    Complex renderBin (std::size_t bin) const;

private:
    /** A source at one place, on one of its ways to the microphone. */
    struct PointSource
    {
        Direction direction;
        double level;  // what does not depend on the frequency
        double delayS; // until it is heard
    };

    /** The wave that leaves one driver through an open back. */
    struct RearSource
    {
        PointSource source;
        double shadow; // what gets around the box where it is large against the wave
        bool fromWall;
    };

    struct Frequency;
    struct BoxSound
    {
        Complex cone; // how the box lets the cones move
        Complex port;
        Complex rear; // what an open back lets out
    };

    void placeSources();
    void placePort (const Vector&, double reflection);
    void placeRearSources (const Point& driver, double driverGain, double reflection);
    void placeRoom();

    PointSource pointSource (const Vector& position, double level, double extraPath = 0.0) const;
    Complex pickup (const PointSource&, const Frequency&) const;

    BoxSound boxSound (const Frequency&) const;
    Complex colouring (const Frequency&) const;
    Complex boxEcho (const Frequency&) const;
    double rearLevel (const RearSource&, double belowStep) const;
    Complex rearFilter (const Frequency&) const;
    Complex hornSound (const Frequency&) const;
    Complex diffuseRoom (const Frequency&, double sourcePower, double coneSize) const;
    Complex wooferFilter (const Frequency&) const;
    Complex capFilter (const Frequency&) const; // 0 without the sound of the dust cap
    Complex microphoneFilter (const Frequency&) const;

    const Cab& cab;
    const std::size_t fftSize;
    const bool halfOpen;
    const double closedShare; // of the back
    const double coneArea;
    const double equivalentRadius; // of a round front of the same size
    const double stepHz;           // below it, the front no longer carries the sound
    const MicFrame mic;
    const double startS;
    const double apexDistance; // of the first driver; levels are kept against it

    std::vector<Complex> coil;
    std::vector<Complex> topNoise, boxNoise; // empty without such a tail
    double boxNoiseLevel = 0.0;
    std::vector<Biquad> bodyFilters, hornFilters, presenceFilters;

    std::vector<Cone> cones;
    std::vector<std::vector<PointSource>> caps; // one list a driver
    std::vector<PointSource> ports, horns, edges;
    std::vector<RearSource> rears;
    Direction hornAtSection; // from the place that the horn's level was given for
    double sectionConeLevel = 0.0;

    std::vector<std::vector<ImageSource>> frontImages, rearImages; // one list a driver
    std::vector<Complex> lowTail, highTail;
    std::vector<Direction> allAround;
};

} // namespace cabir::synth
