#pragma once

#include "dsp/IrConvolver.h"

#include <atomic>
#include <mutex>
#include <vector>

namespace wrenamp::dsp
{

/** The loudspeaker cabinet of the chain. While it is off its last sound still dies away, and responses are exchanged,
   so that it comes back as if it had been on.
*/
class CabConvolver
{
public:
    /** To be called while nothing plays; the response has to be set again. Without success the cabinet is silent. */
    [[nodiscard]] bool prepare (double newSampleRate, int numChannels, int maximumSamples);

    // For the audio thread

    /** Works in place; does nothing while `enabled` is false. While the sound is to stay, a new response waits. */
    void process (float* const* io, int numChannels, int numSamples, bool enabled, Pace pace = Pace::glide) noexcept;

    /** To be called instead of `process` while the cabinet is off. */
    void drainTail (int numSamples) noexcept;

    void reset() noexcept;

    // For the thread that prepares responses. The cabinet may be prepared meanwhile.

    void setImpulse (const float* samples, int length, double impulseRate);
    void commitPending();
    double getSampleRate() const;
    /** A response waits, and commitPending() would take it. Never waits itself. */
    bool canCommit() const;
    bool isPending() const;

    /** A response that was chosen is still on its way here. Kept by whoever prepares it, for any thread. */
    std::atomic<bool> isAwaited { false };

    /** How long the sound of a sample lasts. May be asked from any thread. */
    float getLengthSeconds() const noexcept { return lengthSeconds.load (std::memory_order_relaxed); }
    void setLengthSeconds (float seconds) noexcept { lengthSeconds.store (seconds, std::memory_order_relaxed); }

private:
    void runSilent (int numSamples, Pace pace) noexcept;
    int getSwitchSamples() noexcept;

    mutable std::mutex loading;
    IrConvolver ir;
    bool ready = false;
    int channels = 2;
    std::vector<float> scratchA, scratchB;
    std::atomic<bool> impulseChanged { false };
    std::atomic<float> lengthSeconds { 0.0f };

    bool idle = true;
    int tailLeft = 0; // samples of silence to run before the cabinet is idle
    int muteLeft = 0; // after an overflow, until the convolver has forgotten it
};

} // namespace wrenamp::dsp
