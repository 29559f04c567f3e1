#pragma once

#include "dsp/FadingDelay.h"

#include <array>
#include <atomic>
#include <vector>

namespace wrenamp
{

/** Delays the dry sound of up to two lanes by as much as the stage beside it takes. Where it is heard it fades from one
    delay to the next. */
class LatencyDelay
{
public:
    /** While no block runs: makes room for delays of up to this many samples and forgets the signal. */
    void prepare (int newLongest);

    /** Longer delays than there is room for are cut short. Works in place too; lanes from the third on pass as they
        are. Without outputs the signal is only remembered. */
    void
    process (const float* const* inputs, float* const* outputs, int numLanes, int numSamples, int wantedDelay) noexcept;

    /** Message thread, while blocks run: makes room for longer delays without losing the signal. The audio thread takes
        it with its next block. */
    void lengthen (int newLongest);

    int getLongest() const noexcept { return longest.load (std::memory_order_relaxed); }
    /** A delay was cut short since the last prepare. */
    bool hasFallenShort() const noexcept { return fellShort.load (std::memory_order_relaxed); }

private:
    using Lanes = std::array<std::vector<float>, 2>; // the newest samples, a ring each

    void adopt() noexcept;

    Lanes history;
    int position = 0; // of the oldest sample
    dsp::FadingDelay delay;
    bool isNew = true; // nothing was heard yet
    std::atomic<int> longest { 0 };

    Lanes spare; // the message thread's while nothing is pending, else the audio thread's
    std::atomic<int> pending { 0 };
    std::atomic<bool> fellShort { false };
};

} // namespace wrenamp
