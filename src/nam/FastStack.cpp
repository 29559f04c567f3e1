#include "nam/FastStack.h"

#include <algorithm>

namespace nam::wavenet::detail
{

namespace
{

/** Number of frames that go through all layers at a time. The signals between the layers then fit into the L1 cache. */
constexpr int blockFrames = 64;

/** Arranges weights as kernels::Product expects them: the biases, then for each input the weights of all outputs. */
template <typename Weight>
std::vector<float> pack (long numInputs, long numOutputs, const Weight& weight, const auto& layer)
{
    std::vector<float> packed;
    for (long o = 0; o < numOutputs; ++o)
        packed.push_back (layer.get_bias (o));
    for (long i = 0; i < numInputs; ++i)
        for (long o = 0; o < numOutputs; ++o)
            packed.push_back (weight (o, i));
    return packed;
}

std::vector<float> pack (const Conv1x1& mixer)
{
    return pack (
        mixer.get_in_channels(),
        mixer.get_out_channels(),
        [&] (long o, long i) { return mixer.get_weight (o, i); },
        mixer);
}

std::vector<float> pack (const Conv1D& convolution)
{
    const auto channels = convolution.get_in_channels();
    return pack (
        convolution.get_kernel_size() * channels,
        convolution.get_out_channels(),
        [&] (long o, long i) { return convolution.get_weight (i / channels, o, i % channels); },
        convolution);
}

/** Writes the delayed inputs of a convolution to `taps`, oldest first. Returns the new end. */
kernels::Rows* addTaps (kernels::Rows* taps, RowHistory& signal, int kernel_size, int dilation)
{
    for (int tap = kernel_size - 1; tap >= 0; --tap)
        *taps++ = signal.delayedBy (tap * dilation);
    return taps;
}

std::optional<kernels::Curve> curveOf (const activations::ActivationConfig& config)
{
    using activations::ActivationType;
    if (config.type == ActivationType::Tanh)
        return kernels::Curve::tanh;
    if (config.type == ActivationType::ReLU || config.type == ActivationType::LeakyReLU)
        return kernels::Curve::leaky;
    return std::nullopt;
}

float slopeOf (const activations::ActivationConfig& config)
{
    return config.type == activations::ActivationType::ReLU
               ? 0.0f
               : config.negative_slope.value_or (activations::defaultSlope);
}

/** Prepares a product of the rows between `inputs` and `end` that writes to the current block of `output`. */
kernels::Product
product (const std::vector<float>& weights, const kernels::Rows* inputs, const kernels::Rows* end, RowHistory& output)
{
    return { .weights = weights.data(),
             .inputs = inputs,
             .numInputs = static_cast<int> (end - inputs),
             .output = output.block(),
             .outputStride = output.stride(),
             .numOutputs = output.numRows(),
             .copyDistance = output.copyDistance() };
}

} // namespace

bool FastStack::supports (const std::vector<LayerArrayParams>& params)
{
    const auto isPlain = [] (const LayerArrayParams& a)
    {
        const auto hasFilm = a.conv_pre_film.active || a.conv_post_film.active || a.input_mixin_pre_film.active
                             || a.input_mixin_post_film.active || a.activation_pre_film.active
                             || a.activation_post_film.active || a.layer1x1_post_film.active;
        // With groups, most weights of a product would be zero.
        const auto hasGroups = a.groups_input != 1 || a.groups_input_mixin != 1 || a.layer1x1.groups != 1;
        return ! hasFilm && ! hasGroups && ! a.head1x1.active;
    };
    return std::all_of (params.begin(), params.end(), isPlain);
}

FastStack::FastLayer::FastLayer (const LayerArrayParams& params, std::size_t index, const Layer& layer)
    : input (params.channels, params.dilations[index] * (params.kernel_sizes[index] - 1), blockFrames),
      kernel_size (params.kernel_sizes[index]),
      dilation (params.dilations[index]),
      conv_weights (pack (layer.conv())),
      gating_mode (params.gating_modes[index]),
      curve (gating_mode == GatingMode::none ? curveOf (params.activation_configs[index]) : std::nullopt),
      slope (slopeOf (params.activation_configs[index])),
      activation (activations::Activation::get_activation (params.activation_configs[index])),
      secondary_activation (activations::Activation::get_activation (params.secondary_activation_configs[index]))
{
    const auto mixin = pack (layer.input_mixin());
    conv_weights.insert (conv_weights.end(), mixin.begin() + params.gate_rows (index), mixin.end());
    if (layer.layer1x1() != nullptr)
        layer1x1_weights = pack (*layer.layer1x1());
}

FastStack::FastArray::FastArray (const LayerArrayParams& params, const LayerArray& array)
    : rechannel_weights (pack (array.rechannel())),
      z (2 * params.bottleneck, 0, blockFrames),
      output (params.channels, 0, blockFrames),
      head (params.bottleneck, params.head_kernel_size - 1, blockFrames),
      head_kernel_size (params.head_kernel_size),
      head_weights (pack (array.head_rechannel()))
{
    for (std::size_t i = 0; i < params.num_layers(); ++i)
        layers.emplace_back (params, i, array.layers()[i]);
}

FastStack::FastStack (const std::vector<LayerArrayParams>& params,
                      const std::vector<LayerArray>& arrays,
                      const kernels::KernelSet& version)
    : _kernels (version),
      _input (params.front().input_size, 0, blockFrames),
      _condition (params.front().condition_size, 0, blockFrames),
      _output (params.back().head_size, 0, blockFrames)
{
    int mostTaps = 0;
    for (std::size_t i = 0; i < params.size(); ++i)
    {
        _arrays.emplace_back (params[i], arrays[i]);
        for (const auto& layer : _arrays.back().layers)
            mostTaps = std::max ({ mostTaps, layer.kernel_size, params[i].head_kernel_size });
    }
    _taps.resize (static_cast<std::size_t> (mostTaps) + 1);
}

void FastStack::reset()
{
    for (auto& array : _arrays)
    {
        array.head.clear();
        for (auto& layer : array.layers)
            layer.input.clear();
    }
}

void FastStack::process (
    const float* const* input, const float* const* condition, float* const* output, float scale, int num_frames)
{
    for (int done = 0; done < num_frames; done += blockFrames)
    {
        const auto count = std::min (blockFrames, num_frames - done);
        const auto copyIn = [done, count] (const float* const* from, RowHistory& to)
        {
            for (int row = 0; row < to.numRows(); ++row)
                std::copy_n (from[row] + done, count, to.row (row));
        };
        copyIn (input, _input);
        copyIn (condition, _condition);

        processBlock (count);

        for (int row = 0; row < _output.numRows(); ++row)
            for (int frame = 0; frame < count; ++frame)
                output[row][done + frame] = scale * _output.row (row)[frame];
    }
}

void FastStack::processBlock (int num_frames)
{
    for (int row = 0; row < _arrays.front().head.numRows(); ++row)
        std::fill_n (_arrays.front().head.row (row), num_frames, 0.0f);

    auto arrayInput = _input.delayedBy (0);
    for (std::size_t i = 0; i < _arrays.size(); ++i)
    {
        auto& array = _arrays[i];
        const auto isLast = i + 1 == _arrays.size();

        _kernels.multiply (product (array.rechannel_weights, &arrayInput, &arrayInput + 1, array.layers.front().input),
                           num_frames);

        for (std::size_t j = 0; j + 1 < array.layers.size(); ++j)
            processLayer (array, array.layers[j], &array.layers[j + 1].input, num_frames);
        // The last layer of the last array has no next layer, so only its output to the head is needed.
        processLayer (array, array.layers.back(), isLast ? nullptr : &array.output, num_frames);
        arrayInput = array.output.delayedBy (0);

        array.head.copyBlock (num_frames);
        const auto* end = addTaps (_taps.data(), array.head, array.head_kernel_size, 1);
        _kernels.multiply (product (array.head_weights, _taps.data(), end, isLast ? _output : _arrays[i + 1].head),
                           num_frames);

        array.head.advance (num_frames);
        for (auto& layer : array.layers)
            layer.input.advance (num_frames);
    }
}

void FastStack::processLayer (FastArray& array, FastLayer& layer, RowHistory* next, int num_frames)
{
    auto* end = addTaps (_taps.data(), layer.input, layer.kernel_size, layer.dilation);
    *end++ = _condition.delayedBy (0);
    auto convolution = product (layer.conv_weights, _taps.data(), end, array.z);
    if (layer.gating_mode == GatingMode::none)
        convolution.numOutputs = array.head.numRows();
    if (layer.curve)
    {
        convolution.activatedSums = array.head.block();
        convolution.activatedSumsStride = array.head.stride();
        convolution.curve = *layer.curve;
        convolution.slope = layer.slope;
    }
    _kernels.multiply (convolution, num_frames);
    if (! layer.curve)
        activate (array, layer, num_frames);

    if (next == nullptr)
        return;
    if (layer.layer1x1_weights.empty())
    {
        for (int row = 0; row < next->numRows(); ++row)
            std::copy_n (layer.input.row (row), num_frames, next->row (row));
        next->copyBlock (num_frames);
        return;
    }

    auto activated = array.z.delayedBy (0);
    activated.count = array.head.numRows();
    auto residual = product (layer.layer1x1_weights, &activated, &activated + 1, *next);
    residual.addend = layer.input.block();
    residual.addendStride = layer.input.stride();
    _kernels.multiply (residual, num_frames);
}

void FastStack::activate (FastArray& array, const FastLayer& layer, int num_frames) const
{
    auto& z = array.z;
    auto& head = array.head;
    for (int row = 0; row < head.numRows(); ++row)
    {
        auto* values = z.row (row);
        auto* sums = head.row (row);
        if (layer.gating_mode == GatingMode::none)
            layer.activation->applyToChannel (values, num_frames, row);
        else
        {
            auto* gate = z.row (head.numRows() + row);
            layer.secondary_activation->applyToChannel (gate, num_frames, row);
            if (layer.gating_mode == GatingMode::blended)
            {
                float plain[blockFrames];
                std::copy_n (values, num_frames, plain);
                layer.activation->applyToChannel (values, num_frames, row);
                for (int frame = 0; frame < num_frames; ++frame)
                    values[frame] = plain[frame] + gate[frame] * (values[frame] - plain[frame]);
            }
            else
            {
                layer.activation->applyToChannel (values, num_frames, row);
                for (int frame = 0; frame < num_frames; ++frame)
                    values[frame] *= gate[frame];
            }
        }
        for (int frame = 0; frame < num_frames; ++frame)
            sums[frame] += values[frame];
    }
}

} // namespace nam::wavenet::detail
