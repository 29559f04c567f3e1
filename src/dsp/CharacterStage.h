#pragma once

#include "dsp/HarmonicShaper.h"

namespace wrenamp::compressor
{

/** The gain stage with a sound of its own: feedback detection, a release that remembers, added harmonics. */
class CharacterStage
{
public:
    struct Settings
    {
        bool rms = false;
        bool feedback = false;
        bool remembers = false; // a long passage leaves a reduction that goes at the slow release
        double attackMs = 1.0;
        double releaseMs = 100.0;
        double slowReleaseMs = 400.0;
        double harmonics = 0.0;
        double darkenedAboveHz = 0.0; // 0: not darkened
        double thresholdDb = 0.0;
        double ratio = 1.0;
    };

    /** To be followed by configure(). The reduction goes on where it is, the harmonics begin anew. */
    void setRate (double sampleRate) noexcept;

    void configure (const Settings& newSettings) noexcept;

    /** Forgets the signal and takes over from a stage that reduces by this much. */
    void start (double currentReductionDb) noexcept;

    /** Compresses in place; gainDb takes the gain of every sample, 0 or negative. */
    void process (const float* detector, float* samples, float* gainDb, int numSamples) noexcept;

private:
    [[nodiscard]] double darknessTarget() const noexcept;
    void takeLevels (const float* detector, double* levelsDb, int count) noexcept;
    void follow (double level) noexcept;
    [[nodiscard]] double colour (double sample, double reduction) noexcept;

    double rate = 48000.0;
    Settings settings;
    double attackShare = 1.0, releaseShare = 1.0, slowReleaseShare = 0.0;
    double chargeShare = 0.0, meanSquareShare = 0.0, darkeningShare = 0.0, colourShare = 1.0;

    // What is heard of the colours: another character brings its own in softly.
    double harmonics = 0.0;
    double darkness = 0.0; // 0 to 1

    double reductionDb = 0.0;
    double memoryDb = 0.0;
    double meanSquare = 0.0;
    double lows = 0.0;
    HarmonicShaper shaper;
};

} // namespace wrenamp::compressor
