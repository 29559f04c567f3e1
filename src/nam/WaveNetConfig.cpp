#include "nam/WaveNetConfig.h"

#include "nam/GetDsp.h"
#include "nam/JsonRead.h"
#include "nam/SlimmableWavenet.h"
#include "nam/WaveNet.h"

#include <sstream>
#include <stdexcept>
#include <utility>

namespace nam::wavenet
{

namespace
{

using activations::ActivationConfig;
using json_read::integer;
using json_read::member;
using nlohmann::json;

std::string sizes (std::size_t given, std::size_t expected)
{
    return " array size (" + std::to_string (given) + ") must match dilations size (" + std::to_string (expected) + ")";
}

GatingMode parseGatingMode (const json& value)
{
    if (! value.is_string())
        throw std::runtime_error ("type must be string, but is " + std::string (value.type_name()));

    const auto name = value.get<std::string>();
    if (name == "none")
        return GatingMode::none;
    if (name == "gated")
        return GatingMode::gated;
    if (name == "blended")
        return GatingMode::blended;
    throw std::runtime_error ("Invalid gating_mode: " + name);
}

FiLMParams parseFiLM (const json& layer, const char* key)
{
    const auto& film = member (layer, key);
    if (film.is_null() || film == false)
        return {};
    if (! film.is_object())
        throw std::runtime_error ("type must be object, but is " + std::string (film.type_name()));
    return { json_read::boolean (film, "active", true),
             json_read::boolean (film, "shift", true),
             integer (film, "groups", 1) };
}

/** Reads one layer array. Errors in its structure are reported with its index. */
class LayerArrayParser
{
public:
    LayerArrayParser (const json& layerArray, std::size_t index)
        : layer (layerArray),
          name ("Layer array " + std::to_string (index)),
          numLayers (member (layer, "dilations").size())
    {
    }

    LayerArrayParams parse() const
    {
        LayerArrayParams params {};
        params.groups_input = integer (layer, "groups_input", 1);
        params.groups_input_mixin = integer (layer, "groups_input_mixin", 1);
        params.channels = integer (member (layer, "channels"));
        params.bottleneck = integer (layer, "bottleneck", params.channels);
        if (const auto& layer1x1 = member (layer, "layer1x1"); ! layer1x1.is_null())
            params.layer1x1 = { required (layer1x1, "active").get<bool>(), integer (required (layer1x1, "groups")) };
        params.input_size = integer (member (layer, "input_size"));
        params.condition_size = integer (member (layer, "condition_size"));
        parseHead (params);
        params.kernel_sizes = parseKernelSizes();
        params.activation_configs = parseActivations();
        parseGating (params);

        params.head1x1.out_channels = params.channels;
        if (const auto& head1x1 = member (layer, "head1x1"); ! head1x1.is_null())
            params.head1x1 = { required (head1x1, "active").get<bool>(),
                               integer (required (head1x1, "out_channels")),
                               integer (required (head1x1, "groups")) };
        parseFiLMs (params);

        params.dilations = json_read::integers (member (layer, "dilations"));
        params.validate();
        return params;
    }

private:
    [[noreturn]] void fail (const std::string& what) const { throw std::runtime_error (name + ": " + what); }

    const json& required (const json& object, const char* key) const
    {
        if (! object.contains (key))
            fail ("key '" + std::string (key) + "' not found");
        return object[key];
    }

    void parseHead (LayerArrayParams& params) const
    {
        const auto& head = member (layer, "head");
        if (! head.is_null())
        {
            if (! head.is_object())
                fail ("'head' must be a JSON object");
            params.head_size = integer (required (head, "out_channels"));
            params.head_kernel_size = integer (required (head, "kernel_size"));
            params.head_bias = required (head, "bias").get<bool>();
            if (params.head_kernel_size < 1)
                fail ("head.kernel_size must be >= 1");
            return;
        }

        if (! layer.contains ("head_size"))
            fail ("expected 'head' object with out_channels, kernel_size, and bias, or legacy 'head_size' and "
                  "'head_bias'");
        params.head_size = integer (layer["head_size"]);
        params.head_kernel_size = 1;
        params.head_bias = required (layer, "head_bias").get<bool>();
    }

    std::vector<int> parseKernelSizes() const
    {
        const auto hasOne = layer.contains ("kernel_size");
        const auto hasMany = layer.contains ("kernel_sizes");
        if (hasOne && hasMany)
            fail ("only one of kernel_size (int) or kernel_sizes (array) may be provided");
        if (hasOne)
            return std::vector<int> (numLayers, integer (layer["kernel_size"]));
        if (! hasMany)
            fail ("either kernel_size (int) or kernel_sizes (array) must be provided");

        const auto& kernelSizes = layer["kernel_sizes"];
        if (! kernelSizes.is_array())
            fail ("kernel_sizes must be an array");
        auto result = json_read::integers (kernelSizes);
        if (result.size() != numLayers)
            fail ("kernel_sizes" + sizes (result.size(), numLayers));
        return result;
    }

    std::vector<ActivationConfig> parseActivations() const
    {
        const auto& activation = member (layer, "activation");
        if (! activation.is_array())
            return std::vector (numLayers, ActivationConfig::from_json (activation));

        std::vector<ActivationConfig> result;
        for (const auto& element : activation)
            result.push_back (ActivationConfig::from_json (element));
        if (result.size() != numLayers)
            fail ("activation" + sizes (result.size(), numLayers));
        return result;
    }

    void parseGating (LayerArrayParams& params) const
    {
        const auto sigmoid = ActivationConfig::simple (activations::ActivationType::Sigmoid);
        const auto& secondary = member (layer, "secondary_activation");

        if (! layer.contains ("gating_mode") || ! layer["gating_mode"].is_array())
        {
            auto mode = GatingMode::none;
            auto activation = sigmoid;
            if (layer.contains ("gating_mode"))
            {
                mode = parseGatingMode (layer["gating_mode"]);
                if (mode != GatingMode::none && ! secondary.is_null())
                    activation = ActivationConfig::from_json (secondary);
            }
            else if (json_read::boolean (layer, "gated", false))
                mode = GatingMode::gated;

            params.gating_modes.assign (numLayers, mode);
            params.secondary_activation_configs.assign (numLayers, activation);
            return;
        }

        const auto& modes = layer["gating_mode"];
        for (const auto& element : modes)
        {
            const auto index = params.gating_modes.size();
            params.gating_modes.push_back (parseGatingMode (element));

            auto activation = sigmoid;
            if (params.gating_modes.back() != GatingMode::none && ! secondary.is_null())
            {
                if (secondary.is_array() && secondary.size() <= index)
                    fail ("secondary_activation array size must be at least " + std::to_string (index + 1));
                activation = ActivationConfig::from_json (secondary.is_array() ? secondary[index] : secondary);
            }
            params.secondary_activation_configs.push_back (activation);
        }
        if (modes.size() != numLayers)
            fail ("gating_mode" + sizes (modes.size(), numLayers));
        if (secondary.is_array() && secondary.size() != numLayers)
            fail ("secondary_activation" + sizes (secondary.size(), numLayers));
    }

    void parseFiLMs (LayerArrayParams& params) const
    {
        params.conv_pre_film = parseFiLM (layer, "conv_pre_film");
        params.conv_post_film = parseFiLM (layer, "conv_post_film");
        params.input_mixin_pre_film = parseFiLM (layer, "input_mixin_pre_film");
        params.input_mixin_post_film = parseFiLM (layer, "input_mixin_post_film");
        params.activation_pre_film = parseFiLM (layer, "activation_pre_film");
        params.activation_post_film = parseFiLM (layer, "activation_post_film");
        params.layer1x1_post_film = parseFiLM (layer, "layer1x1_post_film");
        params.head1x1_post_film = parseFiLM (layer, "head1x1_post_film");
        if (params.layer1x1_post_film.active && ! params.layer1x1.active)
            fail ("layer1x1_post_film cannot be active when layer1x1.active is false");
    }

    const json& layer;
    std::string name;
    std::size_t numLayers;
};

std::unique_ptr<DSP> buildConditionModel (const json& config, double sampleRate)
{
    const auto& document = member (config, "condition_dsp");
    if (document.is_null())
        return nullptr;

    auto model = get_dsp (document);
    if (model->GetExpectedSampleRate() != sampleRate)
    {
        std::ostringstream message;
        message << "Condition DSP expected sample rate (" << model->GetExpectedSampleRate()
                << ") doesn't match WaveNet expected sample rate (" << sampleRate << "!\n";
        throw std::runtime_error (message.str());
    }
    return model;
}

HeadParams parsePostStackHead (const json& head, int lastHeadSize)
{
    const auto& inChannels = member (head, "in_channels");
    if (! inChannels.is_null() && integer (inChannels) != lastHeadSize)
        throw std::runtime_error ("WaveNet config: head.in_channels (" + std::to_string (integer (inChannels))
                                  + ") must equal last layer's head_size (" + std::to_string (lastHeadSize) + ")");

    HeadParams params { lastHeadSize,
                        integer (json_read::required (head, "channels")),
                        integer (json_read::required (head, "out_channels")),
                        json_read::integers (json_read::required (head, "kernel_sizes")),
                        ActivationConfig::from_json (json_read::required (head, "activation")) };
    if (params.kernel_sizes.empty())
        throw std::runtime_error ("WaveNet config: head.kernel_sizes must be non-empty");
    return params;
}

} // namespace

WaveNetConfig parse_config_json (const json& config, double sampleRate)
{
    WaveNetConfig result;
    result.condition_dsp = buildConditionModel (config, sampleRate);

    const auto& layers = json_read::required (config, "layers");
    json_read::requireArray (layers);
    for (const auto& layer : layers)
        result.layer_array_params.push_back (LayerArrayParser (layer, result.layer_array_params.size()).parse());

    // The value is not used, since the last weight is the head scale, but it has to be present.
    if (! member (config, "head_scale").is_number())
        throw std::runtime_error ("WaveNet config: head_scale must be a number");
    result.in_channels = integer (config, "in_channels", 1);
    if (result.layer_array_params.empty())
        throw std::runtime_error ("WaveNet config requires at least one layer array");

    if (const auto& head = member (config, "head"); ! head.is_null())
        result.head_params = parsePostStackHead (head, result.layer_array_params.back().head_size);
    return result;
}

std::unique_ptr<DSP> WaveNetConfig::create (std::vector<float> weights, double sampleRate)
{
    return std::make_unique<WaveNet> (
        in_channels, layer_array_params, head_params, weights, std::move (condition_dsp), sampleRate);
}

std::unique_ptr<ModelConfig> create_config (const json& config, double sampleRate)
{
    if (const auto& layers = member (config, "layers"); layers.is_array())
        for (const auto& layer : layers)
            if (slimmable_wavenet::is_slimmable (layer))
                return slimmable_wavenet::create_config (config);
    return std::make_unique<WaveNetConfig> (parse_config_json (config, sampleRate));
}

} // namespace nam::wavenet
