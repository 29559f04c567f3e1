#pragma once

#include "nam/CaptureTraits.h"
#include "nam/DSP.h"

#include <array>
#include <cstddef>
#include <memory>

/** Builds models from the bytes of a capture file, .nam or .vodo. Call Reset() before using them. */
namespace mossgate::nam::detail
{

using ModelPair = std::array<std::unique_ptr<::nam::DSP>, 2>;

/** Builds one or two identical models and returns their number: two if requested or if the capture is recurrent. Throws
    a std::exception that describes what is wrong with the file. */
int buildModels (const void* bytes, std::size_t size, int instanceCount, ModelPair& models, CaptureTraits& traits);

} // namespace mossgate::nam::detail
