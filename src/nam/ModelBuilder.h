#pragma once

#include "nam/DSP.h"
#include "nam/Vodo.h"

#include <nlohmann/json.hpp>

#include <array>
#include <cstddef>
#include <memory>
#include <string>

/** From the bytes of a capture file, .nam or .vodo, to models that are ready to be reset. */
namespace mossgate::nam::detail
{

/** What a host must know of a capture to start and to stop it cleanly. */
struct CaptureTraits
{
    /** Silence that the model needs before its output is valid. */
    int warmupSamples = 0;
    /** Extra silence to feed once the signal has stopped. */
    int settleSamples = 0;
    /** The capture holds an LSTM, whose state never runs empty; it always comes as two instances. */
    bool recurrent = false;
};

using ModelPair = std::array<std::unique_ptr<::nam::DSP>, 2>;

/** Builds one or two equal models and returns how many: two when asked for or when the capture is recurrent. Throws a
    std::exception that says what is wrong with the file. */
int buildModels (const void* bytes, std::size_t size, int instanceCount, ModelPair& models, CaptureTraits& traits);

} // namespace mossgate::nam::detail
