#pragma once

#include <algorithm>

namespace wrenamp::compressor
{

/** How far a stage is faded in during one block: a line from `start` to `end` over the first `length` samples. */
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
