#pragma once

#include "dsp/ImpulseLevel.h"
#include "dsp/PartitionedConvolver.h"

#include <vector>

namespace wrenamp::dsp
{

/** A convolver with a waiting place: a response that cannot be taken yet is kept until it can.

    Responses come from one thread at a time; the audio thread only plays.
*/
class IrConvolver
{
public:
    /** To be called while nothing plays. It leaves the convolver silent, but a waiting response stays. */
    [[nodiscard]] bool prepare (double newSampleRate, int numChannels, double longestSeconds);

    /** All channels play the same response. It is converted to the own rate; below 8 kHz it counts as made for it. */
    void setImpulse (const float* samples, int length, double impulseRate);

    /** True when nothing waits any more. To be called from time to time while `isPending`. */
    bool commitPending();
    bool isPending() const noexcept { return ! pending.empty(); }
    bool canCommit() const noexcept { return isPending() && convolver.canLoad(); }

    /** Whether `setImpulse` brings responses to the standard level. */
    void setNormalise (bool shouldNormalise) noexcept { normalise = shouldNormalise; }

    double getSampleRate() const noexcept { return sampleRate; }

    /** For the audio thread. */
    PartitionedConvolver& getConvolver() noexcept { return convolver; }

private:
    double sampleRate = 48000.0;
    bool normalise = false;
    ImpulseLevel level;
    std::vector<float> pending;
    PartitionedConvolver convolver;
};

/** Rates closer than one part in a million count as one. */
bool isSameRate (double a, double b) noexcept;

} // namespace wrenamp::dsp
