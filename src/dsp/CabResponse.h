#pragma once

#include "dsp/CabConvolver.h"

#include <vector>

namespace wrenamp::dsp
{

/** How the player shapes the cabinet's response. Slopes are in dB per octave. */
struct CabSettings
{
    bool trimOn = false;
    float trim = 1.0f; // the share of the length that stays

    bool highPassOn = false;
    float highPassHz = 80.0f;
    int highPassSlope = 12;

    bool lowPassOn = false;
    float lowPassHz = 7000.0f;
    int lowPassSlope = 12;

    bool phaseInvert = false;

    bool operator== (const CabSettings&) const = default;
};

/** Shortens, filters and turns over a response as the settings say. */
void trimImpulse (const CabSettings& settings, std::vector<float>& samples, double sampleRate);

/** Keeps the recorded response of the chosen cabinet and makes from it what the cabinet plays: at the device's rate,
   shaped by the player, at the standard level and without its silent ends.

    One thread at a time; the cabinet may play meanwhile.
*/
class CabResponse
{
public:
    explicit CabResponse (CabConvolver& cabinetToServe) : cabinet (cabinetToServe) {}

    void load (std::vector<float> samples, double sampleRate);
    void setSettings (const CabSettings& newSettings);
    void setBassWeighting (bool isBass);

    /** To be called again after the cabinet was prepared. Does nothing before a response was loaded. */
    void prepareCabIr();

private:
    CabConvolver& cabinet;
    CabSettings settings;
    bool bassWeighting = false;

    std::vector<float> raw;
    double rawRate = 48000.0;
    std::vector<float> resampled; // the same at `resampledRate`; made when needed
    double resampledRate = 0.0;

    ImpulseLevel level;
};

} // namespace wrenamp::dsp
