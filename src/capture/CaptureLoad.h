#pragma once

#include "capture/NamStage.h"

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

/** Reads a capture file by its name in the pack. Returns an empty vector when there is no such file. Called on the
    worker thread. */
using Loader = std::function<std::vector<std::byte> (const std::string& fileName)>;

/** A capture to be loaded, with all that the worker thread needs for it. */
struct LoadJob
{
    int side = 0;
    int model = 0; // counted from 1
    std::string name;
    nam::NamStage::Bytes bytes; // null until the file has been read once
    Loader loader;
    double sampleRate = 48000.0;
    int blockSize = 512;
    int numChannels = 2;
    int generation = 0; // identifies the device, so that late results for an earlier one can be dropped
};

/** The result of a load. */
struct Loaded
{
    LoadJob job;                        // with the file's bytes, if it could be read
    nam::NamStage::PreparedModel model; // null when the capture cannot be played
};

/** Reads the capture file and builds its model. Call on the worker thread. */
[[nodiscard]] Loaded prepareCaptureModel (LoadJob job);

} // namespace mossgate::rigplayer
