#pragma once

#include <nlohmann/json.hpp>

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

/** Judges a capture by its document, before any model exists. Never throws: what it cannot account for makes it
    cautious. */
CaptureTraits readTraits (const nlohmann::json& document);

} // namespace mossgate::nam::detail
