#pragma once

#include <array>
#include <map>
#include <string>

namespace mossgate::rigplayer
{

/** The delay, polarity and all-pass filters that give the clean signal the same phase as a capture at low
    frequencies. */
struct CleanMatch
{
    int delaySamples = 0;
    bool inverted = false;
    std::array<double, 2> allpassHz {}; // corner frequencies; 0 means no filter, and a single filter comes first
    double sampleRate = 0.0;            // at which the delay is counted; 0 means the alignment's reference rate
};

/** The latencies and polarities of a device's captures. The maps are keyed by model name. */
struct Alignment
{
    std::string referenceModel;
    double referenceRate = 0.0;
    std::map<std::string, int> relativeLatency; // in samples, relative to the reference model
    std::map<std::string, int> absoluteLatency; // in samples, relative to the input signal
    std::map<std::string, bool> inverted;
    bool usesAbsoluteLatency = false; // align the captures by their absolute instead of their relative latencies
    std::map<std::string, CleanMatch> cleanMatches;
};

} // namespace mossgate::rigplayer
