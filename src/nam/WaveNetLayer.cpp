#include "nam/WaveNetLayer.h"

#include <stdexcept>

namespace nam::wavenet::detail
{

namespace
{

using activations::Activation;

void checkLayer (const LayerArrayParams& params, std::size_t index)
{
    if (! params.layer1x1.active && params.bottleneck != params.channels)
        throw std::invalid_argument ("When layer1x1.active is false, bottleneck (" + std::to_string (params.bottleneck)
                                     + ") must equal channels (" + std::to_string (params.channels) + ")");
    if (params.layer1x1_post_film.active && ! params.layer1x1.active)
        throw std::invalid_argument ("layer1x1_post_film cannot be active when layer1x1 is not active");
    if (params.head1x1_post_film.active && ! params.head1x1.active)
        throw std::invalid_argument ("Do not use post-head 1x1 FiLM if there is no head 1x1");
    if (params.gating_modes[index] == GatingMode::gated && params.bottleneck <= 0)
        throw std::invalid_argument ("GatingActivation: number of input channels must be positive");
    if (params.gating_modes[index] == GatingMode::none)
        params.activation_configs[index].require_slopes (params.gate_rows (index));
}

} // namespace

FiLM::FiLM (int condition_size, int channels, const FiLMParams& params)
    : _mixer (condition_size, params.shift ? 2 * channels : channels, true, params.groups),
      _output (channels, 0),
      _shift (params.shift)
{
}

void FiLM::measure (ModelSize& size, int condition_size, int channels, const FiLMParams& params)
{
    Conv1x1::measure (size, condition_size, params.shift ? 2 * channels : channels, true, params.groups);
}

void FiLM::SetMaxBufferSize (int maxBufferSize)
{
    _mixer.SetMaxBufferSize (maxBufferSize);
    _output.setZero (_output.rows(), maxBufferSize);
}

void FiLM::Process (const ConstSignal& signal, const ConstSignal& condition, int num_frames)
{
    _output.leftCols (num_frames) = signal.leftCols (num_frames);
    ProcessInPlace (_output, condition, num_frames);
}

void FiLM::ProcessInPlace (Eigen::Ref<Matrix> signal, const ConstSignal& condition, int num_frames)
{
    _mixer.process_ (condition, num_frames);
    const auto modulation = _mixer.GetOutput().leftCols (num_frames).array();
    signal.leftCols (num_frames).array() *= modulation.topRows (signal.rows());
    if (_shift)
        signal.leftCols (num_frames).array() += modulation.bottomRows (signal.rows());
}

Gate::Gate (const LayerArrayParams& params, std::size_t layer)
    : _primary (Activation::get_activation (params.activation_configs[layer])),
      _secondary (Activation::get_activation (params.secondary_activation_configs[layer])),
      _is_blending (params.gating_modes[layer] == GatingMode::blended),
      _upper (params.bottleneck),
      _lower (params.bottleneck)
{
}

void Gate::Process (Matrix& rows, int num_frames)
{
    const auto size = _upper.size();
    for (int frame = 0; frame < num_frames; ++frame)
    {
        auto result = rows.col (frame).head (size).array();
        _upper = rows.col (frame).head (size);
        _lower = rows.col (frame).tail (size);
        _primary->apply (_upper.data(), size);
        _secondary->apply (_lower.data(), size);

        if (_is_blending)
            result += _lower.array() * (_upper.array() - result);
        else
            result = _upper.array() * _lower.array();
    }
}

std::array<Layer::PointParams, Layer::numFiLMPoints> Layer::points (const LayerArrayParams& params, std::size_t index)
{
    const auto gateRows = params.gate_rows (index);
    return { { { params.conv_pre_film, params.channels },
               { params.conv_post_film, gateRows },
               { params.input_mixin_pre_film, params.condition_size },
               { params.input_mixin_post_film, gateRows },
               { params.activation_pre_film, gateRows },
               { params.activation_post_film, params.bottleneck },
               { params.layer1x1_post_film, params.channels },
               { params.head1x1_post_film, params.head1x1.out_channels } } };
}

void Layer::measure (ModelSize& size, const LayerArrayParams& params, std::size_t index)
{
    checkLayer (params, index);

    const auto gateRows = params.gate_rows (index);
    Conv1D::measure (size,
                     params.channels,
                     gateRows,
                     params.kernel_sizes[index],
                     true,
                     params.dilations[index],
                     params.groups_input);
    Conv1x1::measure (size, params.condition_size, gateRows, false, params.groups_input_mixin);
    if (params.layer1x1.active)
        Conv1x1::measure (size, params.bottleneck, params.channels, true, params.layer1x1.groups);
    if (params.head1x1.active)
        Conv1x1::measure (size, params.bottleneck, params.head1x1.out_channels, true, params.head1x1.groups);
    for (const auto& point : points (params, index))
        if (point.film.active)
            FiLM::measure (size, params.condition_size, point.channels, point.film);
}

Layer::Layer (const LayerArrayParams& params, std::size_t index)
    : _input_mixin (params.condition_size, params.gate_rows (index), false, params.groups_input_mixin),
      _activation (Activation::get_activation (params.activation_configs[index])),
      _bottleneck (params.bottleneck)
{
    _conv.set_size_ (params.channels,
                     params.gate_rows (index),
                     params.kernel_sizes[index],
                     true,
                     params.dilations[index],
                     params.groups_input);
    if (params.layer1x1.active)
        _layer1x1.emplace (params.bottleneck, params.channels, true, params.layer1x1.groups);
    if (params.head1x1.active)
        _head1x1.emplace (params.bottleneck, params.head1x1.out_channels, true, params.head1x1.groups);
    if (params.gating_modes[index] != GatingMode::none)
        _gate.emplace (params, index);

    const auto allPoints = points (params, index);
    for (std::size_t point = 0; point < allPoints.size(); ++point)
        if (allPoints[point].film.active)
            _films[point].emplace (params.condition_size, allPoints[point].channels, allPoints[point].film);
}

void Layer::set_weights_ (WeightCursor& weights)
{
    _conv.set_weights_ (weights);
    _input_mixin.set_weights_ (weights);
    if (_layer1x1)
        _layer1x1->set_weights_ (weights);
    if (_head1x1)
        _head1x1->set_weights_ (weights);
    for (auto& film : _films)
        if (film)
            film->set_weights_ (weights);
}

void Layer::SetMaxBufferSize (int maxBufferSize)
{
    _conv.SetMaxBufferSize (maxBufferSize);
    _input_mixin.SetMaxBufferSize (maxBufferSize);
    if (_layer1x1)
        _layer1x1->SetMaxBufferSize (maxBufferSize);
    if (_head1x1)
        _head1x1->SetMaxBufferSize (maxBufferSize);
    for (auto& film : _films)
        if (film)
            film->SetMaxBufferSize (maxBufferSize);
    _z.setZero (_conv.get_out_channels(), maxBufferSize);
    _residual_output.setZero (_conv.get_in_channels(), maxBufferSize);
}

void Layer::modulate (FiLMPoint point, Eigen::Ref<Matrix> signal, const ConstSignal& condition, int num_frames)
{
    if (auto& film = _films[point])
        film->ProcessInPlace (signal, condition, num_frames);
}

void Layer::Process (const ConstSignal& input, const ConstSignal& condition, int num_frames)
{
    if (auto& film = _films[convPre])
    {
        film->Process (input, condition, num_frames);
        _conv.Process (film->GetOutput(), num_frames);
    }
    else
        _conv.Process (input, num_frames);
    modulate (convPost, _conv.GetOutput(), condition, num_frames);

    if (auto& film = _films[inputMixinPre])
    {
        film->Process (condition, condition, num_frames);
        _input_mixin.process_ (film->GetOutput(), num_frames);
    }
    else
        _input_mixin.process_ (condition, num_frames);
    modulate (inputMixinPost, _input_mixin.GetOutput(), condition, num_frames);

    _z.leftCols (num_frames) = _conv.GetOutput().leftCols (num_frames) + _input_mixin.GetOutput().leftCols (num_frames);
    modulate (activationPre, _z, condition, num_frames);
    if (_gate)
        _gate->Process (_z, num_frames);
    else
        _activation->applyToFrames (_z.data(), _z.rows(), num_frames);
    modulate (activationPost, _z.topRows (_bottleneck), condition, num_frames);

    _residual_output.leftCols (num_frames) = input.leftCols (num_frames);
    if (_layer1x1)
    {
        _layer1x1->process_ (_z.topRows (_bottleneck), num_frames);
        modulate (layer1x1Post, _layer1x1->GetOutput(), condition, num_frames);
        _residual_output.leftCols (num_frames) += _layer1x1->GetOutput().leftCols (num_frames);
    }
    if (_head1x1)
    {
        _head1x1->process_ (_z.topRows (_bottleneck), num_frames);
        modulate (head1x1Post, _head1x1->GetOutput(), condition, num_frames);
    }
}

ConstSignal Layer::GetOutputHead (int num_frames) const
{
    if (_head1x1)
        return _head1x1->GetOutput().leftCols (num_frames);
    return _z.topLeftCorner (_bottleneck, num_frames);
}

LayerArray::LayerArray (const LayerArrayParams& params)
    : _rechannel (params.input_size, params.channels, false, 1), _head_accumulator (params.head_rows(), 0)
{
    _layers.reserve (params.num_layers());
    for (std::size_t i = 0; i < params.num_layers(); ++i)
        _layers.emplace_back (params, i);
    _head_rechannel.set_size_ (params.head_rows(), params.head_size, params.head_kernel_size, params.head_bias, 1, 1);
}

void LayerArray::measure (ModelSize& size, const LayerArrayParams& params)
{
    for (std::size_t i = 0; i < params.num_layers(); ++i)
        Layer::measure (size, params, i);
    Conv1x1::measure (size, params.input_size, params.channels, false, 1);
    Conv1D::measure (size, params.head_rows(), params.head_size, params.head_kernel_size, params.head_bias, 1, 1);
}

void LayerArray::set_weights_ (WeightCursor& weights)
{
    _rechannel.set_weights_ (weights);
    for (auto& layer : _layers)
        layer.set_weights_ (weights);
    _head_rechannel.set_weights_ (weights);
}

void LayerArray::SetMaxBufferSize (int maxBufferSize)
{
    _rechannel.SetMaxBufferSize (maxBufferSize);
    for (auto& layer : _layers)
        layer.SetMaxBufferSize (maxBufferSize);
    _head_accumulator.setZero (_head_accumulator.rows(), maxBufferSize);
    _head_rechannel.SetMaxBufferSize (maxBufferSize);
}

void LayerArray::ProcessInner (const ConstSignal& layer_inputs, const ConstSignal& condition, int num_frames)
{
    _rechannel.process_ (layer_inputs, num_frames);

    const auto* input = &_rechannel.GetOutput();
    for (auto& layer : _layers)
    {
        layer.Process (*input, condition, num_frames);
        _head_accumulator.leftCols (num_frames) += layer.GetOutputHead (num_frames);
        input = &layer.GetOutputNextLayer();
    }

    _head_rechannel.Process (_head_accumulator, num_frames);
}

Head::Head (const HeadParams& params) : _activation (Activation::get_activation (params.activation))
{
    auto inputs = params.in_channels;
    for (std::size_t i = 0; i < params.kernel_sizes.size(); ++i)
    {
        const auto outputs = i + 1 == params.kernel_sizes.size() ? params.out_channels : params.channels;
        _convolutions.emplace_back().set_size_ (inputs, outputs, params.kernel_sizes[i], true, 1, 1);
        inputs = outputs;
    }
}

void Head::measure (ModelSize& size, const HeadParams& params)
{
    if (params.kernel_sizes.empty())
        throw std::runtime_error ("WaveNet Head: kernel_sizes must be non-empty");

    auto inputs = params.in_channels;
    for (std::size_t i = 0; i < params.kernel_sizes.size(); ++i)
    {
        if (params.kernel_sizes[i] < 1)
            throw std::runtime_error ("WaveNet Head: kernel_sizes entries must be >= 1");
        params.activation.require_slopes (inputs);
        const auto outputs = i + 1 == params.kernel_sizes.size() ? params.out_channels : params.channels;
        Conv1D::measure (size, inputs, outputs, params.kernel_sizes[i], true, 1, 1);
        inputs = outputs;
    }

    if (Activation::get_activation (params.activation) == nullptr)
        throw std::runtime_error ("WaveNet Head: unsupported activation for post-stack head");
}

void Head::set_weights_ (WeightCursor& weights)
{
    for (auto& convolution : _convolutions)
        convolution.set_weights_ (weights);
}

void Head::SetMaxBufferSize (int maxBufferSize)
{
    for (auto& convolution : _convolutions)
        convolution.SetMaxBufferSize (maxBufferSize);
}

void Head::process (Matrix& input, int num_frames)
{
    auto* signal = &input;
    for (auto& convolution : _convolutions)
    {
        _activation->applyToFrames (signal->data(), signal->rows(), num_frames);
        convolution.Process (*signal, num_frames);
        signal = &convolution.GetOutput();
    }
}

} // namespace nam::wavenet::detail
