#pragma once

#include "nam/Buffer.h"
#include "nam/Kernels.h"
#include "nam/ModelConfig.h"
#include "nam/PartitionedTail.h"

#include <Eigen/Core>

namespace nam
{

enum class LinearImplementation
{
    automatic,
    direct,
    partitioned_fft
};

/** The Linear architecture: an FIR filter and a constant offset. The first taps of a long filter run directly and the
    rest by FFT convolution, which saves time without adding latency. */
class Linear final : public Buffer
{
public:
    Linear (int in_channels,
            int out_channels,
            int receptive_field,
            bool bias,
            const std::vector<float>& weights,
            double expected_sample_rate,
            LinearImplementation implementation);

    void process (float** input, float** output, int num_frames) override;
    void SetMaxBufferSize (int max_buffer_size) override;

private:
    void _configure_fft_state();

    std::vector<float> _weight;          // the bias, then the taps
    int _direct_taps;                    // number of taps that run directly
    std::vector<PartitionedTail> _tails; // one per channel; empty if all taps run directly
    std::vector<float> _direct_output;
    const kernels::KernelSet& _kernels = kernels::best();
};

namespace linear
{

/** Reads a name, ignoring upper and lower case. Throws for an unknown one. */
LinearImplementation parse_implementation (const std::string& name);

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sample_rate);

} // namespace linear
} // namespace nam
