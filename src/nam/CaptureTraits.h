#pragma once

#include <nlohmann/json.hpp>

namespace mossgate::nam::detail
{

/** How much silence a capture needs before and after the signal, and whether it is recurrent. */
struct CaptureTraits
{
    /** Number of samples of silence that the model needs before its output is valid. */
    int warmupSamples = 0;
    /** Number of additional samples of silence to feed once the signal has stopped. */
    int settleSamples = 0;
    /** The capture contains an LSTM, whose state depends on all earlier input. It is always built as two instances. */
    bool recurrent = false;
};

/** Estimates the traits from the capture document, without building a model. Never throws. If the document has unknown
    content, the estimate is higher. */
CaptureTraits readTraits (const nlohmann::json& document);

} // namespace mossgate::nam::detail
