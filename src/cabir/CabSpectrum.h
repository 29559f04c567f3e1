#pragma once

#include "cabir/Biquad.h"
#include "cabir/Cone.h"
#include "cabir/Room.h"

namespace cabir::synth
{

/** Computes the frequency response from a cabinet to a microphone, one FFT bin at a time. The constructor prepares
    everything that does not depend on the frequency. */
class CabSpectrum
{
public:
    /** The cabinet must have at least one driver and outlive this object. */
    CabSpectrum (const Cab&, std::size_t fftSize);

    /** Returns the response at a bin from 1 to fftSize / 2. Thread-safe. */
    Complex renderBin (std::size_t bin) const;

private:
    /** A point source on one path to the microphone, such as the direct path or the reflection off the floor. */
    struct PointSource
    {
        Direction direction;
        double level;  // without the frequency-dependent filters
        double delayS; // arrival time in the response
    };

    /** The sound that one driver radiates through an open back. */
    struct RearSource
    {
        PointSource source;
        double unblocked; // fraction of the sound that the box does not block
        bool fromWall;
    };

    struct Frequency;
    struct BoxResponse
    {
        Complex cone; // motion of the cones, loaded by the air in the box
        Complex port;
        Complex rear; // transmission from the cones through an open back
    };

    void placeSources();
    void placePort (const Vector&, double reflection);
    void placeRearSources (const Point& driver, double driverGain, double reflection);
    void placeRoom();

    PointSource pointSource (const Vector& position, double level, double extraPath = 0.0) const;
    Complex pickup (const PointSource&, const Frequency&) const;

    BoxResponse boxResponse (const Frequency&) const;
    Complex boxColouration (const Frequency&) const; // by resonances, equaliser and echoes of the box
    Complex boxEcho (const Frequency&) const;
    double rearLevel (const RearSource&, double belowStep) const;
    Complex rearFilter (const Frequency&) const;
    Complex hornSound (const Frequency&) const;
    Complex diffuseRoom (const Frequency&, double sourcePower, double coneSize) const;
    Complex wooferFilter (const Frequency&) const;
    Complex capFilter (const Frequency&) const; // 0 when the dust cap is switched off
    Complex microphoneFilter (const Frequency&) const;

    const Cab& cab;
    const std::size_t fftSize;
    const bool halfOpen;
    const double closedFraction; // closed part of the back, 0 to 1
    const double coneArea;
    const double equivalentRadius; // of a circle with the area of the front
    const double stepHz;           // baffle step: lower frequencies also spread behind the cabinet
    const MicFrame mic;
    const double startS;       // travel time at which the response starts
    const double apexDistance; // from the microphone to the apex of the first cone; levels are relative to it

    std::vector<Complex> coil;
    std::vector<Complex> topNoise, boxNoise; // spectra of the noise bursts; empty when they are switched off
    double boxNoiseLevel = 0.0;
    std::vector<Biquad> bodyFilters, hornFilters, presenceFilters;

    std::vector<Cone> cones;
    std::vector<std::vector<PointSource>> caps; // one list per driver
    std::vector<PointSource> ports, horns, edges;
    std::vector<RearSource> rears;
    Direction hornAtSection; // as seen from the microphone position in the model text
    double sectionConeLevel = 0.0;

    std::vector<std::vector<ImageSource>> frontImages, rearImages; // one list per driver
    std::vector<Complex> lowTail, highTail;                        // reverberation with the low and high absorption
    std::vector<Direction> diffuseDirections;                      // for the microphone's response to diffuse sound
};

} // namespace cabir::synth
