#pragma once

#include <nlohmann/json.hpp>

#include <vector>

namespace wrenamp::test
{

/** The convolutional architecture for one input channel and with tanh only, sample by sample and in double precision.
    Expects every member of a layer array to be there, save for the points of modulation. */
std::vector<float>
slowWaveNet (const nlohmann::json& config, const std::vector<float>& weights, const std::vector<float>& input);

} // namespace wrenamp::test
