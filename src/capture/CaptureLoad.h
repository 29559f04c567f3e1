#pragma once

#include "capture/NamStage.h"

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

/** Fetches the bytes of a capture file by its name in the pack; empty when there is none. Runs on the worker. */
using Loader = std::function<std::vector<std::byte> (const std::string& fileName)>;

/** A capture that the rig player wants. The worker needs nothing else. */
struct LoadJob
{
    int side = 0;
    int model = 0; // counted from 1
    std::string name;
    nam::NamStage::Bytes bytes; // null until they have been fetched once
    Loader loader;              // fetches them
    double sampleRate = 48000.0;
    int blockSize = 512;
    int numChannels = 2;
    int generation = 0;
};

/** What came of it. */
struct Loaded
{
    LoadJob job;                        // with the bytes, when there are any
    nam::NamStage::PreparedModel model; // null when the capture cannot be played
};

/** The worker's half of a load. A capture that cannot be read or played comes back without a model. */
[[nodiscard]] Loaded prepareCaptureModel (LoadJob job);

} // namespace mossgate::rigplayer
