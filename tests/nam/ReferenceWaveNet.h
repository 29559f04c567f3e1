#pragma once

#include <nlohmann/json.hpp>

#include <vector>

namespace wrenamp::test
{

/** Simple reference implementation of WaveNet in double precision, for one input channel and tanh activations. A layer
    array must have all its members; only the FiLM points are optional. */
std::vector<float>
referenceWaveNet (const nlohmann::json& config, const std::vector<float>& weights, const std::vector<float>& input);

} // namespace wrenamp::test
