#pragma once

#include "dsp/Reverb.h"

#include <array>
#include <optional>

namespace wrenamp
{

/** How the sound of a room dies away: the peaks of its answer to a click. */
class ReverbDecay
{
public:
    static constexpr int count = 240;
    static constexpr double seconds = 1.5;
    using Peaks = std::array<float, count>;

    ReverbDecay();

    /** Listens to the room when it is another one than before, and says so. */
    bool follow (int type, float decay, float preDelayMs);

    /** Linear, of the tail alone at a mix of 100 %. Behind the loudest they never rise. */
    const Peaks& getPeaks() const noexcept { return peaks; }

private:
    reverb::Reverb room;
    std::optional<reverb::Settings> heard; // how the room was when its peaks were taken
    Peaks peaks {};
};

} // namespace wrenamp
