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
    double kneeDb = 0.0;  // total width
    double rangeDb = 0.0; // the largest gain change, up or down
    double attackMs = 0.0;
    double releaseMs = 0.0;
    double makeupDb = 0.0;
    bool autoMakeup = false; // adds half of the reduction that a signal at 0 dBFS gets
    double lookAheadMs = 0.0;
};

/** Compressor or expander that is controlled by the level of a side chain. Attack and release smooth the gain in dB. */
class DynamicsStage
{
public:
    void prepare (double sampleRate, int numChannels, int maximumLookAheadSamples);

    /** Changes the sample rate and keeps the running state. Call configure() next, to compute the new coefficients. */
    void setRate (double sampleRate) noexcept;

    /** Keeps the running state. Make-up gain glides to its new value, except before the first block after prepare(). */
    void configure (const DynamicsConfig& newConfig) noexcept;

    /** Applies the gain in place. `gainDb` receives the gain change of every sample without make-up gain, or is
        nullptr. */
    void
    process (const float* sideChain, float* const* channels, int numChannels, int numSamples, float* gainDb) noexcept;

    /** Clears the running state and keeps the settings. */
    void reset() noexcept;

    /** The static curve: returns the gain change in dB for a level. */
    [[nodiscard]] double gainChange (double levelDb) const noexcept;

private:
    void useDetector (bool rms) noexcept;
    void setLookAhead (int samples) noexcept;
    void setMakeup (double targetDb) noexcept;
    [[nodiscard]] double nextMakeup() noexcept;

    double rate = 48000.0;
    DynamicsConfig config; // in valid ranges; attack, release and window are checked where they are used

    bool rmsInUse = false;
    double envelope = 0.0; // mean square with the RMS detector, otherwise magnitude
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
    bool jumpToMakeup = true; // no block has been processed since prepare(): make-up gain changes at once
};

} // namespace wrenamp::dsp
