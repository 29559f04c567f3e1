#pragma once

#include <nlohmann/json.hpp>

#include <functional>
#include <string>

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

using ArchitectureTest = bool (*) (const nlohmann::json& model);
using ModelVisitor = std::function<void (const nlohmann::json&)>;

bool isLinearArchitecture (const nlohmann::json& model);
bool isLstmArchitecture (const nlohmann::json& model);

/** The silence that the model of a "config" object needs. Sets uncertain when the object holds something that this does
    not account for. */
long estimateWarmup (const nlohmann::json& configuration, bool& uncertain);

/** Whether a model inside the configuration passes the test. */
bool containsArchitecture (const nlohmann::json& configuration, ArchitectureTest test, int depth);

/** Offers the models that stand in places where estimateWarmup does not look. */
void visitUnreadModels (const nlohmann::json& configuration, const ModelVisitor& visitor);

} // namespace mossgate::nam::detail
