#pragma once

#include "dsp/CabConvolver.h"

#include <vector>

namespace wrenamp::dsp
{

/** The player's settings for the impulse response of the cabinet. Slopes are in dB per octave. */
struct CabSettings
{
    bool trimOn = false;
    float trim = 1.0f; // the fraction of the length that is kept, 0 to 1

    bool highPassOn = false;
    float highPassHz = 80.0f;
    int highPassSlope = 12;

    bool lowPassOn = false;
    float lowPassHz = 7000.0f;
    int lowPassSlope = 12;

    bool phaseInvert = false;

    bool operator== (const CabSettings&) const = default;
};

/** Trims, filters and inverts an impulse response according to the settings. */
void trimImpulse (const CabSettings& settings, std::vector<float>& samples, double sampleRate);

/** Prepares the impulse response of the chosen cabinet and passes it to the CabConvolver. Applies the player's
    settings, converts the response to the sample rate of the sound device, brings it to the standard level and removes
    silence at both ends.

    Not thread-safe, but the audio thread may play the cabinet meanwhile.
*/
class CabResponse
{
public:
    explicit CabResponse (CabConvolver& cabinetToServe) : cabinet (cabinetToServe) {}

    void load (std::vector<float> samples, double sampleRate);
    void setSettings (const CabSettings& newSettings);
    void setBassWeighting (bool isBass);

    /** Call again after CabConvolver::prepare(). Does nothing before a response was loaded. */
    void prepareCabIr();

private:
    CabConvolver& cabinet;
    CabSettings settings;
    bool bassWeighting = false;

    std::vector<float> raw;
    double rawRate = 48000.0;
    std::vector<float> resampled; // `raw` at `resampledRate`; computed when needed
    double resampledRate = 0.0;

    ImpulseLevel level;
};

} // namespace wrenamp::dsp
