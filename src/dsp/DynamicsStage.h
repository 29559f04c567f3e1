#pragma once

#include "dsp/DelayLine.h"

#include <vector>

namespace wrenamp::dsp
{

struct DynamicsConfig
{
    enum class GainMode
    {
        compressDownward,
        compressUpward,
        expandDownward
    };

    bool detectorRms = false;
    double rmsWindowMs = 10.0;
    GainMode gainMode = GainMode::compressDownward;
    double thresholdDb = 0.0;
    double ratio = 1.0;
    double kneeDb = 0.0;  // from end to end
    double rangeDb = 0.0; // the largest gain change, either way
    double attackMs = 0.0;
    double releaseMs = 0.0;
    double makeupDb = 0.0;
    bool autoMakeup = false; // adds half of the reduction that a signal at 0 dBFS gets
    double lookAheadMs = 0.0;
};

/** Turns the level of a side chain into gain, in decibels from end to end. */
class DynamicsStage
{
public:
    void prepare (double sampleRate, int numChannels, int maximumLookAheadSamples);

    /** Goes on where it is, at another rate from the next configuration on. */
    void setRate (double sampleRate) noexcept;

    /** Keeps the running state. The make-up jumps until the first sound after prepare(), later it glides. */
    void configure (const DynamicsConfig& newConfig) noexcept;

    /** Applies the gain in place; gainDb, when given, takes the gain change of every sample without the make-up. */
    void
    process (const float* sideChain, float* const* channels, int numChannels, int numSamples, float* gainDb) noexcept;

    /** Forgets the signal and keeps the settings. */
    void reset() noexcept;

    /** The static curve: level in, gain change out. */
    [[nodiscard]] double gainChange (double levelDb) const noexcept;

private:
    void useDetector (bool rms) noexcept;
    void setLookAhead (int samples) noexcept;
    void setMakeup (double targetDb) noexcept;
    [[nodiscard]] double nextMakeup() noexcept;

    double rate = 48000.0;
    DynamicsConfig config; // in valid ranges; attack, release and window are checked where they are used

    bool rmsInUse = false;
    double envelope = 0.0; // a mean square or a magnitude, as the detector has it
    double smoothedDb = 0.0;
    double windowCoefficient = 0.0;
    double attackCoefficient = 0.0;
    double releaseCoefficient = 0.0;

    std::vector<DelayLine> lines;
    int lookAheadSamples = -1; // -1: not configured yet
    int maximumLookAhead = 0;
    int channelsInUse = 0;

    double makeupDb = 0.0;
    double makeupTargetDb = 0.0;
    double makeupStepDb = 0.0;
    int makeupRampLeft = 0;
    int makeupRampLength = 1;
    bool snapMakeup = true;
};

} // namespace wrenamp::dsp
