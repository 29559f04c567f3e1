#include "cabir/Enclosure.h"

#include "cabir/AnalogueFilters.h"

namespace cabir::synth
{

Complex closedBoxResponse (const ThieleSmall& driver, double complianceRatio, double qFactor, double hz)
{
    // The air in the box is a second spring beside the suspension. Resonance and Q rise by the same factor.
    const auto rise = std::sqrt (complianceRatio + 1.0);
    return highPass2 (hz / driver.resonanceHz / rise, rise * driver.totalQ * qFactor);
}

PortedBoxResponse
portedBoxResponse (const ThieleSmall& driver, double complianceRatio, double portHz, double portQ, double hz)
{
    // All frequencies are relative to the mean of the two resonances, which keeps their fourth powers in a moderate
    // range.
    const auto meanHz = std::sqrt (driver.resonanceHz * portHz);
    const Complex s (0.0, hz / meanHz);
    const auto port = portHz / meanHz;

    // Cone and port together are a fourth-order high-pass: s^4 / (s^4 + a1 s^3 + a2 s^2 + a3 s + 1).
    const auto q = driver.totalQ;
    const auto tuning = portHz / driver.resonanceHz, root = std::sqrt (tuning);
    const auto a1 = (tuning * q + portQ) / (root * portQ * q);
    const auto a2 = ((tuning * tuning + complianceRatio + 1.0) * portQ * q + tuning) / (tuning * portQ * q);
    const auto a3 = (tuning * portQ + q) / (root * portQ * q);
    const auto common = s * s * reciprocal ((((s + a1) * s + a2) * s + a3) * s + 1.0);

    // At the port's resonance, the cone hardly moves and the port radiates nearly all sound. Below it, they cancel.
    const auto portTerm = s * (port / portQ) + port * port;
    return { common * (s * s + portTerm), -common * portTerm };
}

Complex driverImpedance (const ThieleSmall& driver, double coneArea, double hz)
{
    constexpr auto bulkModulusOfAir = 141178.8; // pascals: density times the square of the speed of sound

    const auto omega = 2.0 * pi * hz, resonance = 2.0 * pi * driver.resonanceHz;
    const auto compliance = driver.equivalentL / 1000.0 / (bulkModulusOfAir * coneArea * coneArea);
    const auto mass = 1.0 / (resonance * resonance * compliance);
    return { resonance * mass / driver.totalQ, omega * mass - 1.0 / (omega * compliance) };
}

OpenCavity openCavity (double phase, double loss, double characteristicImpedance)
{
    // Sine and cosine of the complex angle (phase - i * loss)
    const auto [sine, cosine] = sineCosine (phase / (2.0 * pi));
    const auto grown = exponential (loss), shrunk = 1.0 / grown;
    const auto cosh = (grown + shrunk) / 2.0, sinh = (grown - shrunk) / 2.0;
    const Complex complexSine (sine * cosh, -cosine * sinh), complexCosine (cosine * cosh, sine * sinh);

    const auto transmission = reciprocal (complexCosine);
    return { Complex (0.0, characteristicImpedance) * complexSine * transmission, transmission };
}

} // namespace cabir::synth
