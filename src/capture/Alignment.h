#pragma once

#include <array>
#include <map>
#include <string>

namespace mossgate::rigplayer
{

/** The delay, polarity and all-pass filters that a capture's low end measures as. */
struct CleanMatch
{
    int delaySamples = 0;
    bool inverted = false;
    std::array<double, 2> allpassHz {}; // 0 is no filter; a single one comes first
    double sampleRate = 0.0;            // what the delay is counted at; 0 stands for the alignment's reference rate
};

/** How the captures of one device lie in time against each other. Maps go by model name. */
struct Alignment
{
    std::string referenceModel;
    double referenceRate = 0.0;
    std::map<std::string, int> relativeLatency; // in samples, against the reference model
    std::map<std::string, int> absoluteLatency; // in samples; what the time mode aligns by
    std::map<std::string, bool> inverted;
    bool timeMode = false; // delays are aligned in seconds, through each model's own rate
    std::map<std::string, CleanMatch> cleanMatches;
};

} // namespace mossgate::rigplayer
