#pragma once

#include "analysis/HannTransform.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace wrenamp::analysis
{

/** The hum of the mains as it was last heard between the notes. */
struct HumModel
{
    static constexpr int mostHarmonics = 20;

    double humHz = 0.0;             // its fundamental; 0 is no hum
    std::uint32_t humHarmonics = 0; // bit k is set when harmonic k was there

    bool hasHarmonic (int k) const noexcept
    {
        return humHz > 0.0 && k >= 1 && k <= mostHarmonics && (humHarmonics >> k & 1) != 0;
    }

    /** Whether the frequency is one of those harmonics. */
    bool isMeasuredHum (double hz, double toleranceHz) const noexcept;
};

/** Whether a hum of 50 or 60 Hz might have a harmonic there. */
bool isNearMainsHarmonic (double hz, double toleranceHz) noexcept;

/** Looks for hum in a quiet and steady stretch of sound. */
class HumAnalysis
{
public:
    struct Conditions
    {
        double sampleRate;
        double bandTopHz;
        double floorAmplitude;
        double loudestPower; // above this there are still notes
    };

    /** Nothing when the stretch says nothing about hum: it is too loud, or something dies away in it. */
    std::optional<HumModel> analyse (const std::vector<float>& samples, const Conditions&);

    double workDone = 0.0; // estimated operations, ever

private:
    struct Harmonic
    {
        int number;
        double hz, amplitude;
    };

    struct Family
    {
        HumModel model;
        int count = 0;
        double energy = 0.0;
    };

    Family findFamily (double mainsHz);
    std::vector<Harmonic> findHarmonics (double mainsHz);
    double fitFundamental (std::vector<Harmonic>&) const;
    bool acceptHumPeak (double hz, double amplitude);
    double magnitudeAt (double hz) const noexcept;

    HannTransform hann;
    const std::vector<float>* sound = nullptr; // during analyse
    Conditions conditions {};
    double seconds = 0.0, binHz = 0.0;
};

} // namespace wrenamp::analysis
