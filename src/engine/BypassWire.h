#pragma once

#include "engine/LatencyDelay.h"

namespace wrenamp
{

/** The sound beside the amplifier while that is off, as late as its captures would make it. */
class BypassWire
{
public:
    LatencyDelay delay;

    /** Message thread, whenever a capture may have landed: makes room for its latency, and once writes a line to the
        log if blocks played before there was room. */
    void follow (int latencySamples, double sampleRate);

private:
    bool shortfallReported = false;
};

} // namespace wrenamp
