#pragma once

#include "dsp/PeakGuard.h"
#include "dsp/PolyphaseFir.h"
#include "dsp/SlidingMaximum.h"

#include <array>
#include <vector>

namespace wrenamp::limiter
{

struct Settings
{
    double thresholdDb = -1.0;
    double releaseMs = 100.0;
    bool adaptive = false; // a reduction that lasts goes at the slow release
    double slowReleaseMs = 200.0;
    bool guard = false;         // clips ahead of the look-ahead
    double guardOffsetDb = 1.0; // above the threshold, 0 to 12
    double guardKnee = 0.0;     // 0 to 1 dB
};

/** For one value each of Limiter::oversampling times the samples; null when not wanted. */
struct Readings
{
    float* gainReductionDb = nullptr;
    float* peak = nullptr;
    float* guardReductionDb = nullptr;
    int capacity = 0;
};

/** The last stage of the chain: keeps the true peaks of all channels under the threshold with one common gain. */
class Limiter
{
public:
    static constexpr int oversampling = 4;

    /** Rates of up to 3 MHz and 16 channels; otherwise the limiter stays out of work and its latency is 0. */
    [[nodiscard]] bool prepare (double sampleRate, int numChannels);
    [[nodiscard]] int getLatencySamples() const noexcept { return prepared ? tapsPerPhase - 1 + lookAhead : 0; }

    /** A higher threshold holds at once, a lower one is reached softly. */
    void configure (const Settings& newSettings) noexcept;

    /** Works in place, late by the latency. Blocks of any length. Without channels only the threshold moves on. */
    void process (float* const* channels, int numChannels, int numSamples, const Readings& readings = {}) noexcept;
    /** Follows the sound and leaves it as it is, so that process() can take over at any time. */
    void listen (const float* const* channels, int numChannels, int numSamples) noexcept;
    void reset() noexcept;

    /** 0 or negative. */
    [[nodiscard]] double getGainReductionDb() const noexcept;
    [[nodiscard]] const PeakGuard::Report& getGuardReport() const noexcept { return guard.getReport(); }

private:
    static constexpr int tapsPerPhase = 16;
    static constexpr int largestChannelCount = 16;
    static constexpr int chunkLength = 64;
    static constexpr int highChunkLength = oversampling * chunkLength;
    static constexpr int highTailLength = oversampling * tapsPerPhase; // what a sample at the base rate is made of

    void setThreshold (double newThresholdDb) noexcept;
    void glideThreshold (int numSteps) noexcept;
    void restartSlowRelease() noexcept;
    void run (const float* const* inputs,
              float* const* outputs,
              int numChannels,
              int numSamples,
              const Readings& readings) noexcept;
    void upsample (const float* const* inputs, int numChannels, int from, int numSamples) noexcept;
    void findPeaks (int numChannels, int numSamples, int readingsFrom, const Readings& readings) noexcept;
    /** False, with nothing written, when no sample needs to be softer. */
    [[nodiscard]] bool findReductions (int numSamples, double* reductionsDb) noexcept;
    [[nodiscard]] double withSlowRelease (double fastReductionDb) noexcept;
    void downsample (float* const* outputs, int numChannels, int from, int numSamples) noexcept;

    double rate = 48000.0;
    int preparedChannels = 0;
    int lookAhead = 0; // samples at the base rate
    bool prepared = false;
    Settings settings;

    dsp::PolyphaseFir oversampler;
    // All at the high rate, oldest first. A chunk is written behind the `heldBack` samples that wait, and as many leave
    // in front of them.
    int heldBack = 0;
    std::vector<std::vector<float>> sounds; // one a channel; they begin with what has left last
    std::vector<float> peaks;
    std::vector<float> loudest;                          // of the peaks within the look-ahead
    std::array<double, highChunkLength> thresholdsDb {}; // for each sample of the chunk
    bool heard = true;                                   // the last chunk was
    int channelsInUse = 0;

    double thresholdDb = -1.0, thresholdTargetDb = -1.0;
    double threshold = 1.0; // as a gain
    double thresholdDecay = 0.0;
    bool mayJump = true; // nothing has sounded yet

    double releaseDecay = 0.0, slowReleaseDecay = 0.0;
    double reductionDb = 0.0, slowReductionDb = 0.0; // 0 or negative
    dsp::SlidingMaximum lightestReduction, deepestReduction;
    PeakGuard guard;
};

} // namespace wrenamp::limiter
