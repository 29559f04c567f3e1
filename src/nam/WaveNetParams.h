#pragma once

#include "nam/Activation.h"

#include <vector>

namespace nam::wavenet
{

enum class GatingMode
{
    none,
    gated,
    blended
};

/** Feature-wise linear modulation (FiLM): the condition scales a signal and, with `shift`, also adds an offset. */
struct FiLMParams
{
    bool active = false;
    bool shift = false;
    int groups = 1;
};

struct Layer1x1Params
{
    bool active = true;
    int groups = 1;
};

struct Head1x1Params
{
    bool active = false;
    int out_channels = 1;
    int groups = 1;
};

/** A stack of dilated convolution layers that share their sizes. */
struct LayerArrayParams
{
    int input_size;
    int condition_size;
    int head_size;
    int head_kernel_size;
    int channels;
    int bottleneck;
    // One entry per layer.
    std::vector<int> kernel_sizes;
    std::vector<int> dilations;
    std::vector<activations::ActivationConfig> activation_configs;
    std::vector<GatingMode> gating_modes;
    bool head_bias;
    int groups_input;
    int groups_input_mixin;
    Layer1x1Params layer1x1;
    Head1x1Params head1x1;
    std::vector<activations::ActivationConfig> secondary_activation_configs; // of gated and blended layers
    FiLMParams conv_pre_film;
    FiLMParams conv_post_film;
    FiLMParams input_mixin_pre_film;
    FiLMParams input_mixin_post_film;
    FiLMParams activation_pre_film;
    FiLMParams activation_post_film;
    FiLMParams layer1x1_post_film;
    FiLMParams head1x1_post_film;

    /** Throws std::invalid_argument unless every list has an entry for each layer and the sizes are within reason. */
    void Validate() const;

    std::size_t NumLayers() const { return dilations.size(); }
    /** Returns the number of outputs of a layer's convolution. Gated and blended layers have twice as many: the second
        half is the gate. */
    int GateRows (std::size_t layer) const
    {
        return gating_modes[layer] == GatingMode::none ? bottleneck : 2 * bottleneck;
    }
    /** Returns the number of rows that each layer adds to the head. */
    int HeadRows() const { return head1x1.active ? head1x1.out_channels : bottleneck; }
};

/** The post-stack head: convolutions after the last layer array. */
struct HeadParams
{
    int in_channels;
    int channels;
    int out_channels;
    std::vector<int> kernel_sizes;
    activations::ActivationConfig activation;
};

} // namespace nam::wavenet
