#pragma once

#include "cabir/Microphone.h"

#include <array>

namespace cabir::synth
{

/** One of the small areas that a cone radiates from. */
struct ConePatch
{
    Vector position;
    double weight = 0.0;  // share of the cone; those of one cone add up to 1
    double rho = 0.0;     // from the centre, in radii
    double azimuth = 0.0; // in full turns
};

inline constexpr std::size_t coneRings = 7, coneSectors = 16, conePatches = coneRings * coneSectors;

std::array<ConePatch, conePatches> patchesOf (const Cab&, const Point& driver);

/** The innermost point of a cone. */
Vector apexOf (const Cab&, const Point& driver);

/** Seconds until the microphone hears the first sound of any cone. */
double micGeometry (const Cab&);

/** The cone's part in a frequency, without the drive and the box. */
struct ConeSound
{
    Complex heard; // at the microphone
    Complex room;  // sent into the room
};

/** What every cone of a cabinet does at one frequency. */
struct ConeTone
{
    double hz = 0.0;
    std::array<double, coneRings> coupling {}; // how much of each ring still follows the coil
    double movingShare = 1.0;                  // the same for the whole cone
    double floor = 0.0;                        // what else moves, late, of the part that has let go

    ConeTone (const Cab&, double hz);
};

/** One cone with its break-up modes before a microphone, everything done that does not depend on the frequency. */
class Cone
{
public:
    /** Sound that takes `startS` seconds arrives at time 0. */
    Cone (const Cab&, std::size_t driver, const MicFrame&, double startS);

    ConeSound at (const ConeTone&, const MicTone&) const;

private:
    using Row = std::array<double, conePatches>;

    /** Patches as seen by the microphone, directly or in the floor. */
    struct Side
    {
        Row pressure; // of the pickup, its part that does not depend on the frequency
        Row gradient; // its part that follows the proximity effect
        Row offAxis;
        Row delayS;
    };

    /** A mode's filter, and its shape over the patches or, for one that is the same all around, over the rings. */
    template <std::size_t size>
    struct ModeShape
    {
        double freqHz;
        double q;
        double residue;
        std::array<double, size> shape;

        void addTo (std::array<double, size>& re, std::array<double, size>& im, double hz) const;
    };

    std::vector<Side> sides;
    std::vector<ModeShape<coneRings>> ringModes;
    std::vector<ModeShape<conePatches>> patchModes;
    Row weight {};
    Row jitterS {};
    std::array<double, coneRings> depth {};
    bool hasRoom = false;
};

} // namespace cabir::synth
