#pragma once

#include "nam/Activation.h"
#include "nam/Buffer.h"
#include "nam/Convolution.h"
#include "nam/ModelConfig.h"

/** The ConvNet architecture: dilated convolutions with two taps in series, then a mix of their channels. */
namespace nam::convnet
{

/** Batch normalisation with the statistics of the training, reduced to a scale and an offset for each channel. */
class BatchNorm
{
public:
    /** Order of the weights: means, variances, weights, biases, then one epsilon. */
    BatchNorm (int dim, WeightCursor& weights);
    void process_ (Eigen::Ref<Eigen::MatrixXf> signal) const;

private:
    Eigen::ArrayXf _scale;
    Eigen::ArrayXf _offset;
};

struct ConvNetConfig final : ModelConfig
{
    int channels = 0;
    std::vector<int> dilations;
    bool batchnorm = false;
    activations::ActivationConfig activation;
    int groups = 1;
    int in_channels = 1;
    int out_channels = 1;

    std::unique_ptr<DSP> create (std::vector<float> weights, double sample_rate) override;
};

class ConvNetBlock
{
public:
    ConvNetBlock (int in_channels, int dilation, const ConvNetConfig& config, WeightCursor& weights);

    void SetMaxBufferSize (int max_buffer_size);
    void Process (const Eigen::Ref<const Eigen::MatrixXf>& input, int num_frames);
    const Eigen::MatrixXf& GetOutput() const { return _output; }

private:
    Conv1D _conv;
    std::optional<BatchNorm> _batchnorm;
    std::shared_ptr<const activations::Activation> _activation;
    Eigen::MatrixXf _output;
};

class ConvNet final : public DSP
{
public:
    ConvNet (const ConvNetConfig& config, const std::vector<float>& weights, double expected_sample_rate);

    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override { return _prewarm_samples; }
    void SetMaxBufferSize (int max_buffer_size) override;

private:
    std::vector<ConvNetBlock> _blocks;
    Conv1x1 _head;
    Eigen::MatrixXf _input;
    int _prewarm_samples;
};

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sample_rate);

} // namespace nam::convnet
