#pragma once

#include "dsp/HarmonicShaper.h"

namespace wrenamp::compressor
{

/** Gain stage of the compressor characters that colour the sound. They have feedback detection, a program-dependent
    release, added harmonics or less treble. */
class CharacterStage
{
public:
    struct Settings
    {
        bool rms = false;
        bool feedback = false;
        bool programDependentRelease = false; // after a long passage, the gain reduction recovers more slowly
        double attackMs = 1.0;
        double releaseMs = 100.0;
        double slowReleaseMs = 400.0;
        double harmonics = 0.0;
        double darkenedAboveHz = 0.0; // 0: not darkened
        double thresholdDb = 0.0;
        double ratio = 1.0;
    };

    /** Call configure() next. Keeps the gain reduction and resets the harmonics. */
    void setRate (double sampleRate) noexcept;

    void configure (const Settings& newSettings) noexcept;

    /** Clears the running state and starts with this gain reduction, taken over from the stage that played before. */
    void start (double currentReductionDb) noexcept;

    /** Compresses in place. `samples` is nullptr when only the gain is wanted. `gainDb` receives the gain of every
        sample, 0 or negative. */
    void process (const float* detector, float* samples, float* gainDb, int numSamples) noexcept;

private:
    [[nodiscard]] double darknessTarget() const noexcept;
    void measureLevels (const float* detector, double* levelsDb, int count) noexcept;
    void updateReduction (double level) noexcept;
    [[nodiscard]] double colour (double sample, double reduction) noexcept;

    double rate = 48000.0;
    Settings settings;
    double attackCoefficient = 1.0, releaseCoefficient = 1.0, slowReleaseCoefficient = 0.0;
    double slowAttackCoefficient = 0.0, meanSquareCoefficient = 0.0, darkeningCoefficient = 0.0,
           colourCoefficient = 1.0;

    // The current amounts. They glide to the settings when the character changes.
    double harmonics = 0.0;
    double darkness = 0.0; // 0 to 1

    double reductionDb = 0.0;
    double slowReductionDb = 0.0;
    double meanSquare = 0.0;
    double lows = 0.0;
    HarmonicShaper shaper;
};

} // namespace wrenamp::compressor
