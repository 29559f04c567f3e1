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

/** One capture, ready to run: its models, one for each channel, and all that they need at the host's rate. */
class NamStage::Runner
{
public:
    /** Throws when the capture cannot be played. */
    Runner (Bytes capture, float levelDb, int numChannels);

    /** Sizes everything and forgets what was played. False when the capture cannot play like this. */
    bool configure (double newHostRate, int newBlockSize, int numChannels, Warm warm = Warm::Full) noexcept;
    bool isConfiguredFor (double rate, int block, int numChannels) const noexcept;

    /** Feeds silence until nothing is left of what was played. */
    void flush() noexcept;

    bool canPlay (int numChannels) const noexcept { return ready && numChannels <= numInstances(); }
    void process (float* const* channels,
                  int numChannels,
                  int numSamples,
                  bool normalise,
                  std::atomic<std::int64_t>& drained) noexcept;

    int numInstances() const noexcept { return channels[1].model != nullptr ? 2 : 1; }
    int latencySamples() const noexcept { return ready ? rates.latency : 0; }

    // What the capture says of itself
    double modelRate = 0.0; // 0 when it says nothing
    double loudness = 0.0;
    bool hasLoudness = false;
    int prewarmSamples = 0;

private:
    struct Channel
    {
        std::unique_ptr<::nam::DSP> model;
        SincResampler toModel, toHost;
        std::vector<float> input, output; // at the model's rate
        int pendingSilence = 0;           // what is still to be fed until the model has rung out
        bool hasPlayed = false;
    };

    /** The state of a recurrent model fades but never empties, so it is given the full time of silence again. */
    bool keepsState (const Channel& channel) const noexcept { return traits.recurrent && channel.hasPlayed; }

    void buildModels (int count);
    void sizeBuffers();
    int silenceToRingOut() const;
    void run (Channel& channel, float* samples, int numSamples, float gain) noexcept;
    void feedSilence (Channel& channel, int numSamples) noexcept;

    std::array<Channel, 2> channels;
    Bytes source; // kept while the second model may still have to be built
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
