#pragma once

#include <algorithm>

namespace wrenamp::compressor
{

/** Fade-in or fade-out of a stage during one block. The weight of the stage's output (0: bypassed, 1: fully on) moves
    linearly from `start` to `end` over the first `length` samples. */
struct OnOffRamp
{
    float start = 1.0f;
    float end = 1.0f;
    bool ramping = false;
    int length = 0;

    [[nodiscard]] bool isAudible() const noexcept { return ramping || end > 0.0f; }

    [[nodiscard]] float weightAt (int sample, int numSamples) const noexcept
    {
        const auto steps = std::clamp (length, 1, std::max (numSamples, 1));
        if (! ramping || sample >= steps)
            return end;

        return start + static_cast<float> (sample) * (end - start) / static_cast<float> (steps);
    }
};

} // namespace wrenamp::compressor
