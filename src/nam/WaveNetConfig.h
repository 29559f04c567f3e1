#pragma once

#include "nam/ModelConfig.h"
#include "nam/WaveNetParams.h"

#include <optional>

namespace nam::wavenet
{

struct WaveNetConfig final : ModelConfig
{
    int in_channels = 1;
    std::vector<LayerArrayParams> layer_array_params;
    std::optional<HeadParams> head_params;
    std::unique_ptr<DSP> condition_dsp;

    /** Call only once, because the condition model is moved into the new model. */
    std::unique_ptr<DSP> create (std::vector<float> weights, double sample_rate) override;
};

WaveNetConfig parse_config_json (const nlohmann::json& config, double sample_rate);

/** Returns the settings of a SlimmableWavenet if a layer array is marked as slimmable, otherwise of a WaveNet. */
std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sample_rate);

} // namespace nam::wavenet
