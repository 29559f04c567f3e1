#include "nam/WaveNetParams.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace nam::wavenet
{

void LayerArrayParams::validate() const
{
    if (head_kernel_size < 1)
        throw std::invalid_argument ("LayerArrayParams: head_kernel_size must be >= 1");
    if (kernel_sizes.empty())
        throw std::invalid_argument ("LayerArrayParams: kernel_sizes must not be empty");

    // Gates and FiLM use up to four times as many rows, which must not overflow an int.
    constexpr int mostRows = 1 << 24;
    if (std::max ({ channels, bottleneck, condition_size, head1x1.out_channels }) > mostRows)
        throw std::invalid_argument ("The model is too large");

    const auto requireOneEach = [this] (const char* name, std::size_t size)
    {
        if (size != num_layers())
            throw std::invalid_argument ("LayerArrayParams: dilations size (" + std::to_string (num_layers())
                                         + ") must match " + name + " size (" + std::to_string (size) + ")");
    };
    requireOneEach ("kernel_sizes", kernel_sizes.size());
    requireOneEach ("activation_configs", activation_configs.size());
    requireOneEach ("gating_modes", gating_modes.size());
    requireOneEach ("secondary_activation_configs", secondary_activation_configs.size());
}

} // namespace nam::wavenet
