#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace mossgate::nam
{

/** Plays one neural capture at any host sample rate, on one or two channels.

    A model is built on a worker thread (`prepareModel`), installed by the message thread (`install`) and run by the
    audio thread (`process`). The message thread frees a replaced model once the audio thread no longer uses it, so
    `collectGarbage` must be called regularly. Without a model the signal passes unchanged. */
class NamStage
{
public:
    struct Prepared;
    struct PreparedDeleter
    {
        void operator() (Prepared* prepared) const;
    };
    using PreparedModel = std::unique_ptr<Prepared, PreparedDeleter>;
    using Bytes = std::shared_ptr<const std::vector<std::byte>>;

    enum class Warm
    {
        Full, // silence is fed to the model until its output is valid
        Light // the model warms up while it plays; the owner must mute it meanwhile
    };

    struct RateMatch
    {
        double modelRate; // the rate that the model runs at
        bool resample;
        int latency; // in host samples
    };

    NamStage();
    ~NamStage();

    // Any thread

    /** Builds and configures a model. Returns nullptr when the capture cannot be played. `levelDb` is added to the gain
        with which `process` normalises the loudness. */
    [[nodiscard]] static PreparedModel
    prepareModel (Bytes capture, double hostRate, int blockSize, float levelDb, int numChannels, Warm warm);

    [[nodiscard]] static RateMatch rateMatch (double hostRate, double modelRate);

    /** Returns the largest latency that any capture can have at this rate. */
    [[nodiscard]] static int maxLatencySamples (double hostRate);

    // Properties of the installed model, 0 without one
    double modelSampleRate() const; // also 0 when the capture does not state it
    double modelLoudness() const;   // in dB
    bool modelHasLoudness() const;
    int prewarmSamples() const; // at the model's rate
    int latencySamples() const;

    /** Returns how many silent samples `process` has fed so far to the models of channels that were missing from its
        calls. */
    std::int64_t drainedSamples() const;

    // Message thread

    /** Call only while `process` is not running. Reconfigures models that are already installed. */
    void prepare (double hostRate, int blockSize, int numChannels = 2);

    /** Replaces the installed model. Returns false when the new one cannot be played. If too many replaced models are
        waiting to be freed, a later call of `collectGarbage` makes the change. */
    [[nodiscard]] bool install (PreparedModel model);

    [[nodiscard]] bool loadModelFromMemory (const void* data, std::size_t size, float levelDb);
    void clearModel();

    /** Frees replaced models that the audio thread no longer uses, and installs a model that had to wait. */
    void collectGarbage();

    /** Clears the state of the installed model. Call only while `process` is not running. */
    void reset();

    // Audio thread

    /** Processes the channels in place. If a channel that has played before is missing from this call, its model is fed
        silence until it has rung out; call without channels to do only that. With `normalise`, all captures play at the
        same loudness. Returns false, with the buffers unchanged, when the arguments do not fit the prepared stage. */
    bool process (float* const* channels, int numChannels, int numSamples, bool normalise) noexcept;

private:
    class Runner;
    struct Impl;
    std::unique_ptr<Impl> impl;
};

} // namespace mossgate::nam
