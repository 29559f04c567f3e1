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

    /** Once only: the condition model goes into the new one. */
    std::unique_ptr<DSP> create (std::vector<float> weights, double sampleRate) override;
};

WaveNetConfig parse_config_json (const nlohmann::json& config, double sampleRate);

/** For the plain model or, when a layer array says so, for the one that can be made smaller. */
std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sampleRate);

} // namespace nam::wavenet
