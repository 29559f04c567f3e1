#pragma once

#include "nam/RowHistory.h"
#include "nam/WaveNetLayer.h"

namespace nam::wavenet::detail
{

/** Runs the layer arrays that nearly every capture consists of. It does what LayerArray does, but holds channels as
    rows of samples, so that each step is a product that fills the processor's registers. */
class FastStack
{
public:
    /** Whether the arrays ask for nothing that only LayerArray knows. */
    static bool supports (const std::vector<LayerArrayParams>& params);

    /** Copies its weights from the arrays. */
    FastStack (const std::vector<LayerArrayParams>& params,
               const std::vector<LayerArray>& arrays,
               const kernels::Version& version = kernels::best());

    /** Forgets the past. */
    void reset();
    /** Writes the last array's head, times the scale. */
    void process (
        const float* const* input, const float* const* condition, float* const* output, float scale, int num_frames);

private:
    struct FastLayer
    {
        FastLayer (const LayerArrayParams& params, std::size_t index, const Layer& layer);

        RowHistory input;
        int kernel_size;
        int dilation;
        std::vector<float> conv_weights;     // followed by those of the input mixer
        std::vector<float> layer1x1_weights; // empty for none
        GatingMode gating_mode;
        /** The activation where it is part of the product, which the most common ones are. */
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
        RowHistory z;      // a layer's values around its activation
        RowHistory output; // of the last layer
        RowHistory head;   // the sum of all layers' values
        int head_kernel_size;
        std::vector<float> head_weights;
    };

    void processBlock (int num_frames);
    void processLayer (FastArray& array, FastLayer& layer, RowHistory* next, int num_frames);
    void activate (FastArray& array, const FastLayer& layer, int num_frames) const;

    const kernels::Version& _kernels;
    std::vector<FastArray> _arrays;
    RowHistory _input;
    RowHistory _condition;
    RowHistory _output;
    std::vector<kernels::Rows> _taps;
};

} // namespace nam::wavenet::detail
