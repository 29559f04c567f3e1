#pragma once

#include "nam/CaptureTraits.h"
#include "nam/DSP.h"

#include <array>
#include <cstddef>
#include <memory>

/** From the bytes of a capture file, .nam or .vodo, to models that are ready to be reset. */
namespace mossgate::nam::detail
{

using ModelPair = std::array<std::unique_ptr<::nam::DSP>, 2>;

/** Builds one or two equal models and returns how many: two when asked for or when the capture is recurrent. Throws a
    std::exception that says what is wrong with the file. */
int buildModels (const void* bytes, std::size_t size, int instanceCount, ModelPair& models, CaptureTraits& traits);

} // namespace mossgate::nam::detail
