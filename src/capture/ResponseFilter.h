#pragma once

#include "capture/Ramps.h"
#include "dsp/PartitionedConvolver.h"

#include <array>
#include <atomic>
#include <vector>

namespace mossgate::rigplayer
{

/** Convolves the signal with a measured response. The message thread can replace or remove the response at any time,
    which is crossfaded. Without a response the signal passes unchanged. */
class ResponseFilter
{
public:
    static constexpr int longestResponse = 1024;

    // Message thread

    /** An empty response removes the filter. */
    void setResponse (std::vector<float> response);

    /** Call regularly: a new response has to wait until the previous one has been faded in. */
    void commitPending();

    /** Call only while `process` is not running. The response has to be set again. */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    /** Processes the prepared channels in place. `pace` says how a change of the response is applied. */
    void process (float* const* channels, int numSamples, wrenamp::dsp::Pace pace) noexcept;

private:
    static constexpr int maxChannels = 2;

    std::vector<float> pending;         // response that the convolver could not take yet
    std::atomic<bool> wanted { false }; // a response is loaded and should be audible

    wrenamp::dsp::PartitionedConvolver convolver;
    std::array<std::vector<float>, maxChannels> filtered;
    int channelCount = 0;
    float step = 1.0f;          // of the weight, per sample
    float weight = 0.0f;        // of the filtered signal
    int settlingTime = 0;       // samples until a new response has been faded in and its input history is complete
    int samplesSinceChange = 0; // samples since `wanted` changed last
    bool wasWanted = false;
};

} // namespace mossgate::rigplayer
