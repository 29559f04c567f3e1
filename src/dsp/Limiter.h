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
    bool adaptive = false; // release a lasting gain reduction with slowReleaseMs
    double slowReleaseMs = 200.0;
    bool guard = false;         // clip the largest peaks in front of the look-ahead
    double guardOffsetDb = 1.0; // above the threshold, 0 to 12
    double guardKnee = 0.0;     // 0 to 1 dB
};

/** Buffers that receive measured values, Limiter::oversampling of them for each sample. nullptr where not wanted. */
struct Readings
{
    float* gainReductionDb = nullptr;
    float* peak = nullptr;
    float* guardReductionDb = nullptr;
    int capacity = 0;
};

/** True-peak limiter with look-ahead, the last stage of the chain. Applies the same gain to all channels. */
class Limiter
{
public:
    static constexpr int oversampling = 4;

    /** Returns false for sample rates above 3 MHz or more than 16 channels. The limiter then does nothing, and its
        latency is 0. */
    [[nodiscard]] bool prepare (double sampleRate, int numChannels);
    [[nodiscard]] int getLatencySamples() const noexcept { return prepared ? tapsPerPhase - 1 + lookAhead : 0; }

    /** The threshold rises at once and falls gradually. */
    void configure (const Settings& newSettings) noexcept;

    /** Works in place on blocks of any length, and delays the signal by the latency. With 0 channels, only the
        threshold keeps gliding. */
    void process (float* const* channels, int numChannels, int numSamples, const Readings& readings = {}) noexcept;
    /** Runs the limiter without output while it is bypassed, so that process() can continue without a gap. */
    void processBypassed (const float* const* channels, int numChannels, int numSamples) noexcept;
    void reset() noexcept;

    /** 0 or negative. */
    [[nodiscard]] double getGainReductionDb() const noexcept;
    [[nodiscard]] const PeakGuard::Report& getGuardReport() const noexcept { return guard.getReport(); }

private:
    static constexpr int tapsPerPhase = 16;
    static constexpr int largestChannelCount = 16;
    static constexpr int chunkLength = 64;
    static constexpr int upsampledChunkLength = oversampling * chunkLength;
    static constexpr int downsamplingLength = oversampling * tapsPerPhase; // samples that the downsampling filter reads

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
    /** Returns false, and writes nothing, when no sample needs gain reduction. */
    [[nodiscard]] bool findReductions (int numSamples, double* reductionsDb) noexcept;
    [[nodiscard]] double withSlowRelease (double fastReductionDb) noexcept;
    void downsample (float* const* outputs, int numChannels, int from, int numSamples) noexcept;

    double rate = 48000.0;
    int preparedChannels = 0;
    int lookAhead = 0; // samples at the base rate
    bool prepared = false;
    Settings settings;

    dsp::PolyphaseFir oversampler;
    // Buffers at the oversampled rate, oldest sample first. They hold the look-ahead of `upsampledLookAhead` samples.
    // Each chunk is appended behind it, and then as many samples are removed from the front.
    int upsampledLookAhead = 0;
    std::vector<std::vector<float>> signals; // one per channel; they start with the last samples that were removed
    std::vector<float> peaks;
    std::vector<float> loudest;                          // maximum of `peaks` over the look-ahead of each sample
    std::array<double, upsampledChunkLength> thresholdsDb {}; // for each sample of the chunk
    bool wasPlayed = true;                               // the last chunk was downsampled and written to the output
    int channelsInUse = 0;

    double thresholdDb = -1.0, thresholdTargetDb = -1.0;
    double threshold = 1.0; // as a gain
    double thresholdDecay = 0.0;
    bool mayJump = true; // nothing has been processed since reset(): the threshold may also fall at once

    double releaseDecay = 0.0, slowReleaseDecay = 0.0;
    double reductionDb = 0.0, slowReductionDb = 0.0; // 0 or negative
    dsp::SlidingMaximum lightestReduction, deepestReduction;
    PeakGuard guard;
};

} // namespace wrenamp::limiter
