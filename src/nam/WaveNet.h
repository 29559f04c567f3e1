#pragma once

#include "nam/DSP.h"
#include "nam/FastStack.h"

namespace nam::wavenet
{

/** The WaveNet architecture, which most captures use: stacks of dilated convolutions that are controlled by a condition
    signal, usually the input itself. */
class WaveNet final : public DSP
{
public:
    /** Throws when the sizes do not match. Without a condition model (nullptr), the input is the condition. */
    WaveNet (int in_channels,
             const std::vector<LayerArrayParams>& layer_array_params,
             const std::optional<HeadParams>& head_params,
             const std::vector<float>& weights,
             std::unique_ptr<DSP> condition_dsp,
             double expected_sample_rate);

    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override { return _prewarm_samples; }
    void SetPrewarmOnReset (bool prewarm_on_reset) override;
    void SetMaxBufferSize (int max_buffer_size) override;

private:
    void set_weights_ (const std::vector<float>& weights);
    void _process_layer_arrays (float** input, float** condition, int num_frames);

    std::unique_ptr<DSP> _condition_dsp;
    std::vector<std::vector<float>> _condition_buffers; // one per output channel of the condition model
    std::vector<float*> _condition_pointers;
    std::vector<detail::LayerArray> _layer_arrays; // empty when _fast_stack is used instead
    std::optional<detail::FastStack> _fast_stack;
    std::optional<detail::Head> _head;
    detail::Matrix _input;
    detail::Matrix _condition;
    detail::Matrix _head_input;
    float _head_scale = 1.0f;
    int _prewarm_samples;
};

} // namespace nam::wavenet
