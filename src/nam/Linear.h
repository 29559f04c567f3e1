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
    partitionedFft
};

/** One finite impulse response and a constant. Long responses run their first taps directly and the rest through
    spectra, so that they cost little and still answer at once. */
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
    void SetMaxBufferSize (int maxBufferSize) override;

private:
    void _configure_fft_state();

    std::vector<float> _weight;          // a response's taps behind its bias
    int _direct_taps;                    // how many of them run directly
    std::vector<PartitionedTail> _tails; // one a channel, or none
    std::vector<float> _direct_output;
    const kernels::Version& _kernels = kernels::best();
};

namespace linear
{

/** From a name in any case; throws for an unknown one. */
LinearImplementation parse_implementation (const std::string& name);

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sampleRate);

} // namespace linear
} // namespace nam
