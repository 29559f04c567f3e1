#pragma once

#include "cabir/CabModelText.h"
#include "cabir/State.h"

namespace cabir::synth
{

/** A peaking filter or a resonance. The gain is in decibels in the equalisers of Cab, such as `bodyEq`, and a signed
    factor in its lists of resonances, such as `cavityModes`. */
struct Peak
{
    double hz = 0.0;
    double q = 1.0;
    double gain = 0.0;
};

/** A break-up mode of a speaker cone: a resonance with its shape over the cone. */
struct Mode
{
    double freqHz = 0.0;
    double q = 1.0;
    double residue = 0.0; // signed amplitude relative to the cone moving as a rigid piston
    int radialOrder = 0;
    int angularOrder = 0; // 0: rotationally symmetric
    double angularPhase = 0.0;
    double radialPhase = 0.0;
    double asymmetry = 0.0;
};

struct Point
{
    double x = 0.0;
    double y = 0.0;
};

struct Range
{
    double lo = 0.0;
    double hi = 0.0;
};

/** The settings of a design for one of its microphones: the microphone itself and the replaced parts of the cabinet. */
struct Shot
{
    double x = 0.0; // offset from the centre of the first driver, in cone radii
    double y = 0.0;
    double distance = 0.05; // metres
    bool horn = true;
    std::string model {};
    double angle = 0.0; // degrees
    double hornDb = 0.0;
    int back = State::Back::own;
    std::string speaker {};
    bool wall = false;
    std::string cone {};
    std::string room {};

    bool operator== (const Shot&) const = default;
};

/** The high frequencies that the dust cap radiates, from `fromHz` to `toHz`. */
struct CapTop
{
    double gain = 0.0; // linear; 0 is none
    double fromHz = 8500.0;
    double toHz = 11000.0;
    double q = 0.707;
};

/** A decaying noise burst above `fromHz`, added to the response. */
struct TailTop
{
    double gain = 0.0; // linear; 0 is none
    double fromHz = 4000.0;
    double decayMs = 12.0;
};

/** A decaying noise burst from `lowHz` to `highHz`, added to the response for the sound inside the box. */
struct BoxTail
{
    double gain = 0.0;     // linear; 0 is none
    double openGain = 0.0; // the same for an open back
    double lowHz = 400.0;
    double highHz = 2000.0;
    double decayMs = 12.0;
};

/** Level of a port in the back, relative to the same port in the front. */
inline constexpr auto rearPortLevel = 0.35;

/** All parameters for rendering one cabinet through one microphone. Lengths are in metres, positions are relative to
    the centre of the front. */
struct Cab
{
    std::vector<Point> driverXy;
    double effectiveRadiusM = 0.105;
    double coneDepthFractionOfRadius = 0.25;
    double baffleWidthM = 0.6;
    double baffleHeightM = 0.6;
    double baffleDepthM = 0.4;

    bool ported = false;
    bool open = false; // also true for a half-open back
    bool half = false;
    double openBackLowpassHz = 150.0;
    double openBackLoss = 0.48;
    double halfBackClosedFraction = 0.5;
    double halfBackQ = 1.2;
    bool openBackFullBelowStep = false;
    double backWallM = 0.0; // 0 is no wall
    double backWallReflection = 0.0;
    double openBackCavityShare = 1.0;
    double boxQ = 1.0;
    double openQ = 1.0;
    double echoGain = 0.0;
    double echoLowHz = 300.0;
    double echoHighHz = 3000.0;
    int echoOrder = 3; // number of echo paths inside the box: 1, 3 or 7

    double fsHz = 50.0;
    double qts = 0.4;
    double vasL = 30.0;
    double chamberL = 60.0;
    double chamberDrivers = 1.0;
    double chamberCount = 1.0;
    double fbHz = 45.0;
    double portLossQ = 8.0;
    bool portRear = false;
    double equivalentPortX = 0.0;
    double equivalentPortY = 0.0;
    double equivalentPortAreaCm2 = 150.0;
    double portHighFrequencyLeakageLowpassHz = 700.0;

    double coneFixedMassFraction = 0.0; // fraction of the mass that moves at all frequencies; see portFollowsCones()
    double coilCornerHz = 0.0;          // 0 is none
    double wooferLowpassHz = 5000.0;
    double wooferEnvelopeQ = 0.707;
    double wooferLowpassSecondHz = 0.0; // 0 is none
    double wooferLowpassSecondQ = 0.707;
    double coneDecoupleHz = 1200.0;
    double coneDecoupleFloor = 0.0;
    double coneFloorJitterMs = 0.3;
    double coneFloorLowpassHz = 5000.0;
    CapTop capTop;
    TailTop tailTop;
    BoxTail boxTail;
    std::vector<std::vector<Mode>> driverModes; // one list per driver
    std::vector<double> driverGains;
    std::vector<Peak> bodyEq;
    std::vector<Peak> cavityModes;
    std::vector<Peak> panelModes;
    double baffleStepDepthDb = 0.5;
    double diffractionTotalAmplitudeDb = -24.0;
    double diffractionLowpassHz = 4000.0;

    bool hornPresent = false;
    double hornX = 0.0;
    double hornY = 0.0;
    double hornCrossoverHz = 4000.0;
    double hornFilterQ = 0.707;
    double hornAtMicDb = 0.0;
    bool hornAtMicGiven = false;
    double hornLowpassHz = 17000.0;
    double hornExtraAcousticDepthM = 0.04;
    std::vector<Peak> hornResponseEq;

    bool figure8 = false;
    double proximityStrength = 1.0;
    double proximityCornerHz = 0.0; // 0 is none
    double micHighpassHz = 35.0;
    double micTopCornerHz = 0.0; // 0: micLowpassHz instead
    double micLowpassHz = 12000.0;
    double micOffAxisDb = 4.0;
    double micOffAxisFullHz = 8000.0;
    std::vector<Peak> micPresenceEq;
    double micDistanceM = 0.05;
    double micOffsetX = 0.0; // in cone radii
    double micOffsetY = 0.0;
    double micAxisTiltDeg = 0.0;
    // Microphone position in the model text. When hornAtMicGiven is set, hornAtMicDb is the horn's level there.
    double sectionMicDistanceM = 0.05;
    double sectionMicOffsetX = 0.0;
    double sectionMicAxisTiltDeg = 0.0;

    double floorGapM = 0.0;
    double floorReflection = 0.0;
    double roomWidthM = 0.0; // 0 is no room
    double roomLengthM = 0.0;
    double roomHeightM = 0.0;
    double roomBackM = 1.0;
    double roomSideM = 0.0;
    double roomAbsorption = 0.3;
    double roomAbsorptionHigh = 0.3;
    double roomTail = 1.0;

    double lengthMs = 200.0;
    double tailFadeMs = 30.0;
    double arrivalS = -1.0; // travel time at which the response starts; if negative, that of the earliest sound
    double sampleRate = 48000.0;

    double floorY() const { return -baffleHeightM / 2.0 - floorGapM; }

    /** Returns whether the port's level is calculated from the air that the cones move. Otherwise, it is calculated
        from the area of the port. */
    bool portFollowsCones() const { return coneFixedMassFraction > 0.0; }
};

// Read the values of a model text. A missing key gives the fallback or an empty list, invalid numbers count as 0.
double readNumber (const Keys&, std::string_view key, double fallback);
std::vector<double> readNumbers (std::string_view value);
std::vector<Point> readPairs (const Keys&, std::string_view key);
Range readRange (const Keys&, std::string_view key, double lo, double hi);
std::vector<Peak> readPeaks (const Keys&, std::string_view key);

Cab readCabKeys (const Keys&);

/** Returns the parameters of the cabinet `box` with the changes that the design makes. Speakers, cones, rooms and
    microphones that the text does not define are ignored. */
Cab cabFromSections (const Sections&, std::string_view box, const Shot&);

} // namespace cabir::synth
