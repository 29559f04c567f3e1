#pragma once

#include "nam/RowHistory.h"
#include "nam/WaveNetLayer.h"

namespace nam::wavenet::detail
{

/** Fast version of LayerArray for the features that nearly all captures use. It stores the samples of each channel next
    to each other, so that SIMD registers are full whatever the number of channels. */
class FastStack
{
public:
    /** Returns whether the arrays only use features that this class implements. */
    static bool Supports (const std::vector<LayerArrayParams>& params);

    /** Copies its weights from the arrays. */
    FastStack (const std::vector<LayerArrayParams>& params,
               const std::vector<LayerArray>& arrays,
               const kernels::KernelSet& version = kernels::best());

    /** Clears the history of all layers. */
    void Reset();
    /** Writes the head output of the last array, multiplied by `scale`. */
    void process (
        const float* const* input, const float* const* condition, float* const* output, float scale, int num_frames);

private:
    struct FastLayer
    {
        FastLayer (const LayerArrayParams& params, std::size_t index, const Layer& layer);

        RowHistory input;
        int kernel_size;
        int dilation;
        std::vector<float> conv_weights;     // of the convolution, then of the input mixer
        std::vector<float> layer1x1_weights; // empty for none
        GatingMode gating_mode;
        /** The activation, if the kernel can apply it together with the convolution; otherwise `activation` is used. */
        std::optional<kernels::Curve> curve;
        float slope;
        std::shared_ptr<const activations::Activation> activation;
        std::shared_ptr<const activations::Activation> secondary_activation;
    };

    struct FastArray
    {
        FastArray (const LayerArrayParams& params, const LayerArray& array);

        std::vector<float> rechannel_weights;
        std::vector<FastLayer> layers;
        RowHistory z;      // a layer's values before and after its activation
        RowHistory output; // of the last layer
        RowHistory head;   // sum of the activated values of all layers
        int head_kernel_size;
        std::vector<float> head_weights;
    };

    void _process_block (int num_frames);
    void _process_layer (FastArray& array, FastLayer& layer, RowHistory* next, int num_frames);
    void _activate (FastArray& array, const FastLayer& layer, int num_frames) const;

    const kernels::KernelSet& _kernels;
    std::vector<FastArray> _arrays;
    RowHistory _input;
    RowHistory _condition;
    RowHistory _output;
    std::vector<kernels::Rows> _taps; // scratch list of the inputs of a convolution
};

} // namespace nam::wavenet::detail
