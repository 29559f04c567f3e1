#pragma once

#include <algorithm>
#include <array>

namespace wrenamp::dsp
{

/** A delay time in whole samples that changes by a crossfade. A change during a crossfade waits for its end. */
struct FadingDelay
{
    int current = 0;
    int previous = 0;
    int target = 0;
    int fadePosition = 0;
    int fadeLength = 0;

    bool isFading() const noexcept { return fadePosition < fadeLength; }

    void jumpTo (int delay) noexcept { *this = { delay, delay, delay, 0, 0 }; }

    void crossfadeTo (int delay, int newFadeLength) noexcept
    {
        target = delay;
        if (! isFading() && target != current)
        {
            previous = current;
            current = target;
            fadePosition = 0;
            fadeLength = newFadeLength;
        }
    }

    void advance (int numSamples) noexcept
    {
        if (! isFading())
            return;

        fadePosition = std::min (fadePosition + numSamples, fadeLength);
        crossfadeTo (target, fadeLength); // if another delay has been set meanwhile
    }

    /** Returns the output for sample `i` of the block. `tap (n)` must return the input n samples before it. */
    template <typename Tap>
    float read (int i, Tap&& tap) const noexcept
    {
        const auto newOutput = tap (current);
        if (fadePosition + i >= fadeLength)
            return newOutput;

        const auto oldOutput = tap (previous);
        const auto weight = static_cast<float> (fadePosition + i + 1) / static_cast<float> (fadeLength);
        return oldOutput + weight * (newOutput - oldOutput);
    }
};

/** Delays one channel in place by up to 128 samples. Keeps the end of the last block. */
class DelayHistory
{
public:
    static constexpr int longest = 128;

    void clear() noexcept { last.fill (0.0f); }

    void process (float* samples, int numSamples, const FadingDelay& delay) noexcept
    {
        auto next = last;
        const auto kept = std::max (longest - numSamples, 0);
        std::copy (last.end() - kept, last.end(), next.begin());
        std::copy (samples + numSamples - (longest - kept), samples + numSamples, next.begin() + kept);

        // Backwards, so that every sample is read before it is replaced.
        if (delay.current != 0 || delay.isFading())
        {
            for (int i = numSamples; --i >= 0;)
                samples[i] =
                    delay.read (i,
                                [this, samples, i] (int ago) {
                                    return ago <= i ? samples[i - ago] : last[static_cast<size_t> (longest + i - ago)];
                                });
        }

        last = next;
    }

private:
    std::array<float, longest> last {};
};

} // namespace wrenamp::dsp
