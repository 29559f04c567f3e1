#pragma once

#include "nam/Kernels.h"
#include "nam/ModelConfig.h"
#include "nam/WeightCursor.h"

#include <Eigen/Core>

/** The LSTM architecture: recurrent layers that process one sample at a time, then a linear output layer. */
namespace nam::lstm
{

class LSTMCell
{
public:
    /** Order of the weights: gate weights row by row, gate biases, initial hidden state, initial cell state. */
    LSTMCell (int input_size, int hidden_size, WeightCursor& weights);

    /** Processes one sample, which consists of input_size values. */
    void process_ (const float* x);
    /** Returns the hidden state, which consists of hidden_size values. */
    const float* Hidden() const { return _input_and_hidden.data() + 1 + _input_size; }

private:
    int _input_size;
    int _hidden_size;
    const kernels::KernelSet& _kernels = kernels::best();

    // The kernel computes all gates as one row of "samples", in the order input, forget, candidate, output.
    Eigen::MatrixXf _gate_weights; // a column for each value of _input_and_hidden, a row for each gate value
    Eigen::VectorXf _gate_bias;
    Eigen::VectorXf _gate_values;
    Eigen::VectorXf _input_and_hidden; // starts with a 0, where the kernel expects a bias
    Eigen::VectorXf _cell_state;
    Eigen::VectorXf _cell_output;
};

class LSTM final : public DSP
{
public:
    LSTM (int in_channels,
          int out_channels,
          int num_layers,
          int input_size,
          int hidden_size,
          const std::vector<float>& weights,
          double expected_sample_rate);

    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override;

private:
    void _process_sample();

    Eigen::MatrixXf _head_weights;
    Eigen::VectorXf _head_bias;
    std::vector<LSTMCell> _layers;
    std::vector<float> _input;
    Eigen::VectorXf _output;
};

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sample_rate);

} // namespace nam::lstm
