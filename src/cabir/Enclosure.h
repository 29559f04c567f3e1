#pragma once

#include "cabir/Maths.h"

// The low-frequency model of loudspeaker design: a driver is a damped mass on a spring, described by its Thiele-Small
// parameters, and the air in the box adds springs and masses. All responses are relative to the driver's sound far
// above its resonance.
namespace cabir::synth
{

/** The Thiele-Small parameters of a driver. */
struct ThieleSmall
{
    double resonanceHz; // fs: resonance of the cone in free air
    double totalQ;      // Qts: Q of this resonance
    double equivalentL; // Vas: litres of air that are as compliant as the suspension
};

/** Returns the response of a driver in a closed box. `complianceRatio` is Vas divided by the volume of the box; 0 is
    free air. `qFactor` corrects the Q for the damping in the box. */
Complex closedBoxResponse (const ThieleSmall&, double complianceRatio, double qFactor, double hz);

/** The sound of a ported box, from the cone and from the port. */
struct PortedBoxResponse
{
    Complex cone;
    Complex port;
};

/** Returns the response of a driver in a ported box. `portHz` is the resonance of the air in the port with the air in
    the box, `portQ` its Q. */
PortedBoxResponse
portedBoxResponse (const ThieleSmall&, double complianceRatio, double portHz, double portQ, double hz);

/** Returns the mechanical impedance of a driver: the force on the cone divided by its velocity. The area is in square
    metres. */
Complex driverImpedance (const ThieleSmall&, double coneArea, double hz);

/** The air between a cone and the open back of the cabinet. */
struct OpenCavity
{
    Complex impedance;    // mechanical impedance with which the air loads the cone
    Complex transmission; // velocity of the air at the open back, relative to the cone
};

/** Treats the cavity as a tube that is open at its far end. `phase` is the wave number times the length of the tube,
    `loss` the attenuation over this length in nepers. `characteristicImpedance` is the mechanical impedance of an
    endless tube. */
OpenCavity openCavity (double phase, double loss, double characteristicImpedance);

} // namespace cabir::synth
