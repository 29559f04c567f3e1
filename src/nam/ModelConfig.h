#pragma once

#include "nam/DSP.h"

#include <nlohmann/json.hpp>

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace nam
{

/** The validated settings of a model. create() adds the weights. */
class ModelConfig
{
public:
    virtual ~ModelConfig() = default;
    virtual std::unique_ptr<DSP> create (std::vector<float> weights, double sample_rate) = 0;
};

/** Maps each architecture name to the parser of its "config" object. */
class ConfigParserRegistry
{
public:
    using Parser = std::function<std::unique_ptr<ModelConfig> (const nlohmann::json& config, double sample_rate)>;

    /** The built-in architectures are registered from the start. */
    static ConfigParserRegistry& instance();

    /** Throws when the name is already registered. Do not call while other threads load models. */
    void RegisterParser (const std::string& architecture, Parser parser);
    /** Throws when the name is unknown. */
    std::unique_ptr<ModelConfig>
    Parse (const std::string& architecture, const nlohmann::json& config, double sample_rate) const;

private:
    ConfigParserRegistry();

    std::unordered_map<std::string, Parser> _parsers;
};

std::unique_ptr<ModelConfig>
parse_model_config_json (const std::string& architecture, const nlohmann::json& config, double sample_rate);

} // namespace nam
