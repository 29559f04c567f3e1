#pragma once

#include "analysis/HannTransform.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace wrenamp::analysis
{

/** Mains hum, as last measured between notes. */
struct HumModel
{
    static constexpr int mostHarmonics = 20;

    double humHz = 0.0;             // fundamental; 0: no hum
    std::uint32_t humHarmonics = 0; // bit k is set when harmonic k was found

    bool hasHarmonic (int k) const noexcept
    {
        return humHz > 0.0 && k >= 1 && k <= mostHarmonics && (humHarmonics >> k & 1) != 0;
    }

    /** Returns whether the frequency belongs to one of the measured harmonics. */
    bool isMeasuredHum (double hz, double toleranceHz) const noexcept;
};

/** Returns whether the frequency is close to any harmonic of 50 or 60 Hz. */
bool isNearMainsHarmonic (double hz, double toleranceHz) noexcept;

/** Measures the mains hum in a quiet, steady section of the signal. */
class HumAnalysis
{
public:
    struct Conditions
    {
        double sampleRate;
        double bandTopHz;
        double floorAmplitude;
        double loudestPower; // a section with more power still contains notes
    };

    /** Returns nullopt when the section is unsuitable: it is too loud, or its level changes. */
    std::optional<HumModel> analyse (const std::vector<float>& samples, const Conditions&);

    double workDone = 0.0; // estimated operations so far

private:
    struct Harmonic
    {
        int number;
        double hz, amplitude;
    };

    /** The harmonics that were found for one mains frequency. */
    struct Series
    {
        HumModel model;
        int count = 0;
        double energy = 0.0;
    };

    Series findSeries (double mainsHz);
    std::vector<Harmonic> findHarmonics (double mainsHz);
    double fitFundamental (std::vector<Harmonic>&) const;
    bool acceptHumPeak (double hz, double amplitude);
    double magnitudeAt (double hz) const noexcept;

    HannTransform hann;
    const std::vector<float>* segment = nullptr; // valid during analyse()
    Conditions conditions {};
    double seconds = 0.0, binHz = 0.0;
};

} // namespace wrenamp::analysis
