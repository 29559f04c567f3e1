#pragma once

#include "dsp/IrConvolver.h"

#include <atomic>
#include <mutex>
#include <vector>

namespace wrenamp::dsp
{

/** The loudspeaker cabinet in the signal chain. While it is switched off, it processes silence: its tail dies away and
    new impulse responses take over, so that it is ready to be switched on again. */
class CabConvolver
{
public:
    /** Call only while audio is stopped, and set the response again afterwards. If this returns false, the cabinet is
        silent. */
    [[nodiscard]] bool prepare (double newSampleRate, int numChannels, int maximumSamples);

    // For the audio thread

    /** Works in place; does nothing while `enabled` is false. With Pace::stay, a new response waits. */
    void process (float* const* io, int numChannels, int numSamples, bool enabled, Pace pace = Pace::glide) noexcept;

    /** Call instead of process() while the cabinet is switched off. */
    void drainTail (int numSamples) noexcept;

    void reset() noexcept;

    // For the thread that prepares responses. prepare() may run at the same time.

    void setImpulse (const float* samples, int length, double impulseRate);
    void commitPending();
    double getSampleRate() const;
    /** Returns whether a response is pending that commitPending() can load now. Never blocks. */
    bool canCommit() const;
    bool isPending() const;

    /** True while a chosen response is still being loaded or prepared. Set by the thread that prepares responses. Any
        thread may read it. */
    std::atomic<bool> isAwaited { false };

    /** Length of the impulse response. Thread-safe. */
    float getLengthSeconds() const noexcept { return lengthSeconds.load (std::memory_order_relaxed); }
    void setLengthSeconds (float seconds) noexcept { lengthSeconds.store (seconds, std::memory_order_relaxed); }

private:
    void runSilent (int numSamples, Pace pace) noexcept;
    int getTailSamples() const noexcept;
    int getSwitchSamples() noexcept;

    mutable std::mutex loading;
    IrConvolver ir;
    bool ready = false;
    int channels = 2;
    std::vector<float> scratchA, scratchB;
    std::atomic<bool> impulseChanged { false };
    std::atomic<float> lengthSeconds { 0.0f };

    int silenceToRun = 0; // samples that drainTail() has to process before it can rest
    int muteLeft = 0; // samples of silence that flush an overflow out of the convolver; the cabinet is muted meanwhile
};

} // namespace wrenamp::dsp
