#pragma once

#include "dsp/Reverb.h"

#include <array>
#include <optional>

namespace wrenamp
{

/** Decay curve of the reverb: the peaks of its impulse response. */
class ReverbDecay
{
public:
    static constexpr int count = 240;
    static constexpr double seconds = 1.5;
    using Peaks = std::array<float, count>;

    ReverbDecay();

    /** Measures the impulse response again if a setting has changed. Returns whether it has. */
    bool update (int type, float decay, float preDelayMs);

    /** Linear peaks of the tail at a mix of 100 %. After the highest peak, the values never rise. */
    const Peaks& getPeaks() const noexcept { return peaks; }

private:
    reverb::Reverb room;
    std::optional<reverb::Settings> measured; // settings of the last measurement
    Peaks peaks {};
};

} // namespace wrenamp
