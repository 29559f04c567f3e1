#pragma once

#include "nam/DSP.h"
#include "nam/FastStack.h"

namespace nam::wavenet
{

/** The architecture of most captures: stacks of dilated convolutions that a condition signal, usually the input itself,
    steers. */
class WaveNet final : public DSP
{
public:
    /** Throws when the parts do not fit together. The condition model may be null. */
    WaveNet (int in_channels,
             const std::vector<LayerArrayParams>& layer_array_params,
             const std::optional<HeadParams>& head_params,
             const std::vector<float>& weights,
             std::unique_ptr<DSP> condition_dsp,
             double expected_sample_rate);

    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override { return _prewarm_samples; }
    void SetPrewarmOnReset (bool prewarmOnReset) override;
    void SetMaxBufferSize (int maxBufferSize) override;

private:
    void set_weights_ (const std::vector<float>& weights);
    void _process_layer_arrays (float** input, float** condition, int num_frames);

    std::unique_ptr<DSP> _condition_dsp;
    std::vector<std::vector<float>> _condition_buffers; // one a channel of the condition model
    std::vector<float*> _condition_pointers;
    std::vector<detail::LayerArray> _layer_arrays; // empty when the fast stack runs them
    std::optional<detail::FastStack> _fast_stack;
    std::optional<detail::Head> _head;
    detail::Matrix _input;
    detail::Matrix _condition;
    detail::Matrix _head_input;
    float _head_scale = 1.0f;
    int _prewarm_samples;
};

} // namespace nam::wavenet
