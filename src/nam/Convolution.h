#pragma once

#include "nam/ModelSize.h"
#include "nam/RingBuffer.h"
#include "nam/WeightCursor.h"

#include <Eigen/Core>

#include <vector>

/** The linear layers of the convolutional architectures. Signals are matrices with a row for each channel and a column
    for each sample. The output of a layer stays valid until the layer runs again. */
namespace nam
{

/** A causal, dilated convolution with a history of its input. With several groups, each group of outputs depends only
    on its own group of inputs. */
class Conv1D
{
public:
    void set_size_ (int in_channels, int out_channels, int kernel_size, bool do_bias, int dilation, int groups);
    /** Order of the weights: group, output, input, tap; then the biases. */
    void set_weights_ (WeightCursor& weights);
    void set_size_and_weights_ (int in_channels,
                                int out_channels,
                                int kernel_size,
                                int dilation,
                                bool do_bias,
                                int groups,
                                WeightCursor& weights);

    /** Throws for invalid arguments, which come from a file. Adds the layer's weights and memory to `size`. */
    static void Measure (
        ModelSize& size, int in_channels, int out_channels, int kernel_size, bool do_bias, int dilation, int groups);

    /** Also clears the history. */
    void SetMaxBufferSize (int max_buffer_size);
    void Process (const Eigen::Ref<const Eigen::MatrixXf>& input, int num_frames);
    Eigen::MatrixXf& GetOutput() { return _output; }
    const Eigen::MatrixXf& GetOutput() const { return _output; }

    long get_kernel_size() const;
    long get_in_channels() const;
    long get_out_channels() const;
    /** Tap 0 is the weight of the oldest sample. */
    float GetWeight (long tap, long out_channel, long in_channel) const;
    float GetBias (long out_channel) const { return _bias.size() == 0 ? 0.0f : _bias[out_channel]; }

private:
    std::vector<Eigen::MatrixXf> _weight;    // one matrix per tap; empty if the convolution is depthwise
    std::vector<Eigen::VectorXf> _depthwise; // one vector per tap; empty unless it is depthwise
    bool _is_depthwise = false;
    Eigen::VectorXf _bias; // empty for none
    long _dilation = 1;
    int _groups = 1;
    RingBuffer _history;
    Eigen::MatrixXf _output;
};

/** A convolution with a single tap, which mixes the channels of each sample. */
class Conv1x1
{
public:
    Conv1x1 (int in_channels, int out_channels, bool bias, int groups);
    /** Order of the weights: group, output, input; then the biases. */
    void set_weights_ (WeightCursor& weights);

    static void Measure (ModelSize& size, int in_channels, int out_channels, bool bias, int groups);

    void SetMaxBufferSize (int max_buffer_size);
    void process_ (const Eigen::Ref<const Eigen::MatrixXf>& input, int num_frames);
    Eigen::MatrixXf& GetOutput() { return _output; }
    const Eigen::MatrixXf& GetOutput() const { return _output; }

    long get_in_channels() const { return _is_depthwise ? _depthwise.size() : _weight.cols(); }
    long get_out_channels() const { return _is_depthwise ? _depthwise.size() : _weight.rows(); }
    float GetWeight (long out_channel, long in_channel) const;
    float GetBias (long out_channel) const { return _bias.size() == 0 ? 0.0f : _bias[out_channel]; }

private:
    Eigen::MatrixXf _weight;
    Eigen::VectorXf _depthwise;
    bool _is_depthwise;
    Eigen::VectorXf _bias; // empty for none
    int _groups;
    Eigen::MatrixXf _output;
};

} // namespace nam
