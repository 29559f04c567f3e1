#pragma once

#include "nam/WaveNetParams.h"

namespace nam::slimmable_wavenet
{

struct SlimmedWavenet
{
    std::vector<wavenet::LayerArrayParams> layer_array_params;
    std::vector<float> weights;
};

/** Cuts each layer array down to the given number of channels: the first rows and columns of its matrices stay. Throws
    for the shapes whose weights cannot be cut that way. */
SlimmedWavenet slim (const std::vector<wavenet::LayerArrayParams>& full,
                     const std::vector<float>& weights,
                     const std::vector<int>& channels);

} // namespace nam::slimmable_wavenet
