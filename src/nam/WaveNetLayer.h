#pragma once

#include "nam/Convolution.h"
#include "nam/WaveNetParams.h"

#include <array>
#include <memory>
#include <optional>

/** The building blocks of the WaveNet architecture, with every feature that a capture can use. */
namespace nam::wavenet::detail
{

using Matrix = Eigen::MatrixXf;
using ConstSignal = Eigen::Ref<const Matrix>;

/** Feature-wise linear modulation: scales a signal, and optionally adds an offset, by values that a 1x1 convolution
    computes from the condition. */
class FiLM
{
public:
    FiLM (int condition_size, int channels, const FiLMParams& params);

    static void Measure (ModelSize& size, int condition_size, int channels, const FiLMParams& params);

    void set_weights_ (WeightCursor& weights) { _mixer.set_weights_ (weights); }
    void SetMaxBufferSize (int max_buffer_size);

    /** Leaves `signal` unchanged and writes the result to GetOutput(). */
    void Process (const ConstSignal& signal, const ConstSignal& condition, int num_frames);
    void ProcessInPlace (Eigen::Ref<Matrix> signal, const ConstSignal& condition, int num_frames);
    const Matrix& GetOutput() const { return _output; }

private:
    Conv1x1 _mixer;
    Matrix _output;
    bool _shift;
};

/** Gate of a gated or blended layer: combines both halves of the rows and writes the result to the upper half. */
class Gate
{
public:
    Gate (const LayerArrayParams& params, std::size_t layer);
    void Process (Matrix& rows, int num_frames);

private:
    std::shared_ptr<const activations::Activation> _primary;
    std::shared_ptr<const activations::Activation> _secondary;
    bool _is_blending;
    Eigen::VectorXf _upper;
    Eigen::VectorXf _lower;
};

/** A dilated convolution of the signal plus a mix of the condition, followed by an activation. The result goes to the
    head and, added to the layer's input, to the next layer. */
class Layer
{
public:
    Layer (const LayerArrayParams& params, std::size_t index);

    /** Throws for invalid parameters. Adds the layer's weights and memory to `size`. */
    static void Measure (ModelSize& size, const LayerArrayParams& params, std::size_t index);

    void set_weights_ (WeightCursor& weights);
    void SetMaxBufferSize (int max_buffer_size);
    void Process (const ConstSignal& input, const ConstSignal& condition, int num_frames);

    const Matrix& GetResidualOutput() const { return _residual_output; }
    /** Returns the `num_frames` columns that the layer adds to the head. */
    ConstSignal GetHeadOutput (int num_frames) const;

    const Conv1D& Conv() const { return _conv; }
    const Conv1x1& InputMixin() const { return _input_mixin; }
    const Conv1x1* Layer1x1() const { return _layer1x1 ? &*_layer1x1 : nullptr; }

private:
    enum FiLMPoint
    {
        conv_pre,
        conv_post,
        input_mixin_pre,
        input_mixin_post,
        activation_pre,
        activation_post,
        layer1x1_post,
        head1x1_post,
        num_film_points
    };

    struct PointParams
    {
        FiLMParams film;
        int channels;
    };

    /** Returns the FiLM points of a layer in the order of FiLMPoint, inactive ones included. */
    static std::array<PointParams, num_film_points> _points (const LayerArrayParams& params, std::size_t index);

    void _modulate (FiLMPoint point, Eigen::Ref<Matrix> signal, const ConstSignal& condition, int num_frames);

    Conv1D _conv;
    Conv1x1 _input_mixin;
    std::optional<Conv1x1> _layer1x1;
    std::optional<Conv1x1> _head1x1;
    Matrix _z;
    Matrix _residual_output;
    std::shared_ptr<const activations::Activation> _activation;
    int _bottleneck;
    std::optional<Gate> _gate;
    std::array<std::optional<FiLM>, num_film_points> _films;
};

/** Layers in series. A 1x1 convolution first sets the number of channels, and a last convolution computes the output
    for the head. */
class LayerArray
{
public:
    explicit LayerArray (const LayerArrayParams& params);

    static void Measure (ModelSize& size, const LayerArrayParams& params);

    void set_weights_ (WeightCursor& weights);
    void SetMaxBufferSize (int max_buffer_size);

    /** Adds the output of each layer to HeadAccumulator(). The caller sets its initial values first: zeros, or the head
        output of the previous array. */
    void ProcessInner (const ConstSignal& layer_inputs, const ConstSignal& condition, int num_frames);

    Matrix& HeadAccumulator() { return _head_accumulator; }
    const Matrix& GetLayerOutputs() const { return _layers.back().GetResidualOutput(); }
    const Matrix& GetHeadOutputs() const { return _head_rechannel.GetOutput(); }

    const Conv1x1& Rechannel() const { return _rechannel; }
    const std::vector<Layer>& Layers() const { return _layers; }
    const Conv1D& HeadRechannel() const { return _head_rechannel; }

private:
    Conv1x1 _rechannel;
    std::vector<Layer> _layers;
    Matrix _head_accumulator;
    Conv1D _head_rechannel;
};

/** The post-stack head: activations and convolutions in turn, after the last layer array. */
class Head
{
public:
    explicit Head (const HeadParams& params);

    static void Measure (ModelSize& size, const HeadParams& params);

    void set_weights_ (WeightCursor& weights);
    void SetMaxBufferSize (int max_buffer_size);
    /** Overwrites `input`. */
    void process (Matrix& input, int num_frames);
    const Matrix& GetOutput() const { return _convolutions.back().GetOutput(); }

private:
    std::shared_ptr<const activations::Activation> _activation;
    std::vector<Conv1D> _convolutions;
};

} // namespace nam::wavenet::detail
