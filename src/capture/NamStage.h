#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace mossgate::nam
{

/** Plays one neural capture at any device rate, on one or two channels.

    A model is built on a worker thread (`prepareModel`), handed over by the message thread (`install`) and played by
   the audio thread (`process`). What it replaces is freed by the message thread once the audio thread has moved on, so
    `collectGarbage` must be called regularly. Without a model the sound passes unchanged.
*/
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
        Full, // the model hears silence until its output is valid
        Light // it warms up while it plays; the owner mutes it meanwhile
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

    /** Builds and configures a model without touching any stage; null when the capture cannot be played. With a level
        above 0 dB it plays louder than other captures do.
    */
    [[nodiscard]] static PreparedModel
    prepareModel (Bytes capture, double hostRate, int blockSize, float levelDb, int numChannels, Warm warm);

    [[nodiscard]] static RateMatch rateMatch (double hostRate, double modelRate);

    /** The largest latency that any capture can have at this rate. */
    [[nodiscard]] static int maxLatencySamples (double hostRate);

    // What the live model says of itself, 0 without one
    double modelSampleRate() const; // 0 as well when the capture does not declare it
    double modelLoudness() const;   // in dB
    bool modelHasLoudness() const;
    int prewarmSamples() const; // at the model's rate
    int latencySamples() const;

    /** Counts the silent samples that `process` has ever fed to a model after its sound had stopped. */
    std::int64_t drainedSamples() const;

    // Message thread

    /** Call only while `process` is not running. Models that are already here are configured anew. */
    void prepare (double hostRate, int blockSize, int numChannels = 2);

    /** True when the model plays from now on, or will as soon as there is room for the one it replaces. */
    [[nodiscard]] bool install (PreparedModel model);

    [[nodiscard]] bool loadModelFromMemory (const void* data, std::size_t size, float levelDb);
    void clearModel();

    /** Frees what the audio thread has left behind and publishes what waits. */
    void collectGarbage();

    /** Lets the live model forget what it heard. Call only while `process` is not running. */
    void reset();

    // Audio thread

    /** Plays in place. A channel that is missing here but has sounded before is fed silence until it has rung out; with
        no channels at all that is all that happens. False, with the buffers untouched, when the call cannot be served.
    */
    bool process (float* const* channels, int numChannels, int numSamples, bool normalise) noexcept;

private:
    class Runner;
    struct Impl;
    std::unique_ptr<Impl> impl;
};

} // namespace mossgate::nam
