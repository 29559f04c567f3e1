#pragma once

#include <algorithm>
#include <array>

namespace wrenamp::dsp
{

/** A delay in whole samples. A new one is crossfaded in; one that comes during a fade waits for its end. */
struct FadingDelay
{
    int current = 0;
    int previous = 0;
    int target = 0;
    int fadePosition = 0;
    int fadeLength = 0;

    bool isFading() const noexcept { return fadePosition < fadeLength; }

    void jumpTo (int delay) noexcept { *this = { delay, delay, delay, 0, 0 }; }

    void glideTo (int delay, int newFadeLength) noexcept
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
        glideTo (target, fadeLength); // to one that has waited
    }

    /** What is heard of sample `i` when `tap` reads the signal that many samples ago. */
    template <typename Tap>
    float read (int i, Tap&& tap) const noexcept
    {
        const auto now = tap (current);
        if (fadePosition + i >= fadeLength)
            return now;

        const auto before = tap (previous);
        return before + static_cast<float> (fadePosition + i + 1) / static_cast<float> (fadeLength) * (now - before);
    }
};

/** What one channel needs for a delay of up to 128 samples in place. */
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
