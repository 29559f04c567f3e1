#pragma once

#include "capture/NamStage.h"
#include "capture/SincResampler.h"
#include "nam/ModelBuilder.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

namespace mossgate::nam
{

/** One loaded capture: a model for each channel, with buffers and resamplers for the host's sample rate. */
class NamStage::Runner
{
public:
    /** Throws when the capture cannot be played. */
    Runner (Bytes capture, float levelDb, int numChannels);

    /** Allocates all buffers and resets the models. Returns false when the capture cannot play with these settings. */
    bool configure (double newHostRate, int newBlockSize, int numChannels, Warm warm = Warm::Full) noexcept;
    bool isConfiguredFor (double rate, int block, int numChannels) const noexcept;

    /** Feeds silence until the models have rung out. */
    void flush() noexcept;

    bool canPlay (int numChannels) const noexcept { return ready && numChannels <= numInstances(); }
    void process (float* const* channels,
                  int numChannels,
                  int numSamples,
                  bool normalise,
                  std::atomic<std::int64_t>& drained) noexcept;

    int numInstances() const noexcept { return channels[1].model != nullptr ? 2 : 1; }
    int latencySamples() const noexcept { return ready ? rates.latency : 0; }

    // Metadata of the capture
    double modelRate = 0.0; // 0 when the capture does not state it
    double loudness = 0.0;
    bool hasLoudness = false;
    int prewarmSamples = 0;

private:
    struct Channel
    {
        std::unique_ptr<::nam::DSP> model;
        SincResampler toModel, toHost;
        std::vector<float> input, output; // at the model's rate
        int pendingSilence = 0;           // samples still to be fed until the model has rung out
        bool hasPlayed = false;
    };

    /** Returns whether the model needs the full length of silence again in each flush(), because the state of a
        recurrent model decays but never reaches zero. */
    bool keepsState (const Channel& channel) const noexcept { return traits.recurrent && channel.hasPlayed; }

    void buildModels (int count);
    void sizeBuffers();
    int silenceToRingOut() const;
    void run (Channel& channel, float* samples, int numSamples, float gain) noexcept;
    void feedSilence (Channel& channel, int numSamples) noexcept;

    std::array<Channel, 2> channels;
    Bytes source; // kept until the second channel's model has been built
    detail::CaptureTraits traits;
    float outputGain = 1.0f;

    bool ready = false;
    double hostRate = 48000.0;
    int blockSize = 512;
    int modelBlockSize = 512;
    RateMatch rates { 48000.0, false, 0 };
    int ringOutSamples = 0;
    std::vector<float> scratch;
};

} // namespace mossgate::nam
