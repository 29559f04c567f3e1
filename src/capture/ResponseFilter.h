#pragma once

#include "capture/Ramps.h"
#include "dsp/PartitionedConvolver.h"

#include <array>
#include <atomic>
#include <vector>

namespace mossgate::rigplayer
{

/** Filters with a measured response that the message thread may exchange at any time, or take away. The sound never
   stops for it: until a response can be heard it passes as it is.
*/
class ResponseFilter
{
public:
    static constexpr int longestResponse = 1024;

    // Message thread

    /** No samples at all take the filter out. */
    void setResponse (std::vector<float> response);

    /** A response has to wait while an earlier one is still being faded in: to be called regularly. */
    void commitPending();

    /** Call only while `process` is not running. The response has to be set again. */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    /** Plays the prepared channels in place and follows the message thread at this pace. */
    void process (float* const* channels, int numSamples, wrenamp::dsp::Pace pace) noexcept;

private:
    static constexpr int maxChannels = 2;

    std::vector<float> pending;
    std::atomic<bool> wanted { false };

    wrenamp::dsp::PartitionedConvolver convolver;
    std::array<std::vector<float>, maxChannels> filtered;
    int channelCount = 0;
    float step = 1.0f;    // of the weight, per sample
    float weight = 0.0f;  // of the filtered sound
    int settlingTime = 0; // until a new response has been faded in and knows enough of the signal
    int settled = 0;      // samples since the response was wanted, or was not wanted any more
    bool wasWanted = false;
};

} // namespace mossgate::rigplayer
