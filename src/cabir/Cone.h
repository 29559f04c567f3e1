#pragma once

#include "cabir/Microphone.h"

#include <array>

namespace cabir::synth
{

/** A small area of a cone, treated as a point source. */
struct ConePatch
{
    Vector position;
    double weight = 0.0;  // fraction of the cone's area
    double rho = 0.0;     // distance from the centre in cone radii
    double azimuth = 0.0; // in full turns
};

inline constexpr std::size_t coneRings = 7, coneSectors = 16, conePatches = coneRings * coneSectors;

std::array<ConePatch, conePatches> patchesOf (const Cab&, const Point& driver);

/** Returns the centre of the cone, which is its deepest point. */
Vector apexOf (const Cab&, const Point& driver);

/** Returns the travel time in seconds from the nearest cone patch to the microphone. */
double micGeometry (const Cab&);

/** The sound of a cone at one frequency, at the microphone and as radiated into the room, before the filters for voice
    coil and box. */
struct ConeSound
{
    Complex atMicrophone;
    Complex intoRoom;
};

/** The motion at one frequency that all cones of a cabinet have in common. */
struct ConeMotion
{
    double hz = 0.0;
    std::array<double, coneRings> coupling {}; // fraction of the voice coil's motion that each ring still follows
    double movingFraction = 1.0;               // mean of `coupling` over the area of the cone
    double decoupledLevel = 0.0; // of the motion left in the decoupled part, which has a random delay in each patch

    ConeMotion (const Cab&, double hz);
};

/** One cone with its break-up modes, as picked up by a microphone. The constructor computes everything that does not
    depend on the frequency. */
class Cone
{
public:
    /** `startS` is the travel time in seconds at which the response starts. */
    Cone (const Cab&, std::size_t driver, const MicFrame&, double startS);

    ConeSound at (const ConeMotion&, const MicResponse&) const;

private:
    using PatchValues = std::array<double, conePatches>;

    /** One path from the patches to the microphone: direct or reflected by the floor. */
    struct Path
    {
        PatchValues pressure; // response without the proximity effect
        PatchValues gradient; // factor of the proximity effect
        PatchValues offAxis;
        PatchValues delayS;
    };

    /** Resonance and shape of a break-up mode. The shape has one value per ring if it is rotationally symmetric, and
        one per patch otherwise. */
    template <std::size_t size>
    struct ModeShape
    {
        double freqHz;
        double q;
        double residue;
        std::array<double, size> shape;

        void addTo (std::array<double, size>& re, std::array<double, size>& im, double hz) const;
    };

    std::vector<Path> paths;
    std::vector<ModeShape<coneRings>> ringModes;
    std::vector<ModeShape<conePatches>> patchModes;
    PatchValues weight {};
    PatchValues jitterS {};
    std::array<double, coneRings> depth {};
    bool hasRoom = false;
};

} // namespace cabir::synth
