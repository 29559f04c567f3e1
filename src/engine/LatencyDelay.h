#pragma once

#include "dsp/FadingDelay.h"

#include <array>
#include <atomic>
#include <vector>

namespace wrenamp
{

/** Delays the dry signal of up to two channels by the latency of the stage that it bypasses. Crossfades from one delay
    to the next while the signal is audible. */
class LatencyDelay
{
public:
    /** Call only while audio is stopped. Clears the delay lines and sets their maximum length in samples. */
    void prepare (int newLongest);

    /** `wantedDelay` is limited to the maximum length. Inputs and outputs may be the same. Channels from the third on
        pass without a delay. Without `outputs`, only records the signal. */
    void process (
        const float* const* inputs, float* const* outputs, int numChannels, int numSamples, int wantedDelay) noexcept;

    /** Message thread only, while audio runs. Allocates longer delay lines; the audio thread switches to them with its
        next block and keeps the recorded signal. */
    void lengthen (int newLongest);

    int getLongest() const noexcept { return longest.load (std::memory_order_relaxed); }
    /** True when a delay had to be limited since the last prepare(). */
    bool hasFallenShort() const noexcept { return fellShort.load (std::memory_order_relaxed); }

private:
    using DelayLines = std::array<std::vector<float>, 2>; // a ring buffer for each channel

    void switchToLongerLines() noexcept;

    DelayLines history;
    int position = 0; // of the oldest sample
    dsp::FadingDelay delay;
    bool isNew = true; // no block was processed yet
    std::atomic<int> longest { 0 };

    DelayLines spare;               // for the message thread while `pending` is 0, else for the audio thread
    std::atomic<int> pending { 0 }; // maximum length of the spare delay lines
    std::atomic<bool> fellShort { false };
};

} // namespace wrenamp
