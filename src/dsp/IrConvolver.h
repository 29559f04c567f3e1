#pragma once

#include "dsp/ImpulseLevel.h"
#include "dsp/PartitionedConvolver.h"

#include <vector>

namespace wrenamp::dsp
{

/** Convolver that converts impulse responses to its sample rate. A response that cannot be loaded yet stays pending.

    Call the functions for responses from one thread at a time; the audio thread may play meanwhile.
*/
class IrConvolver
{
public:
    /** Call only while audio is stopped. Unloads the response, which leaves the convolver silent. Keeps a pending
        response. */
    [[nodiscard]] bool prepare (double newSampleRate, int numChannels, double longestSeconds);

    /** Loads a response for all channels, or keeps it as pending. An `impulseRate` below 8 kHz is taken as invalid, and
        the response is not converted. */
    void setImpulse (const float* samples, int length, double impulseRate);

    /** Tries to load the pending response: call regularly while isPending(). Returns true when none is pending any
        more. */
    bool commitPending();
    bool isPending() const noexcept { return ! pending.empty(); }
    bool canCommit() const noexcept { return isPending() && convolver.canLoad(); }

    /** Sets whether setImpulse() brings responses to the standard level. */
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

/** Compares sample rates with a tolerance of one part in a million. */
bool isSameRate (double a, double b) noexcept;

} // namespace wrenamp::dsp
