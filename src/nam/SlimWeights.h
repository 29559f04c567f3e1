#pragma once

#include "nam/WaveNetParams.h"

namespace nam::slimmable_wavenet
{

struct SlimmedWavenet
{
    std::vector<wavenet::LayerArrayParams> layer_array_params;
    std::vector<float> weights;
};

/** Reduces each layer array to the given number of channels by keeping only the first rows and columns of its matrices.
    Throws for layer arrays that do not support this. */
SlimmedWavenet slim (const std::vector<wavenet::LayerArrayParams>& full,
                     const std::vector<float>& weights,
                     const std::vector<int>& channels);

} // namespace nam::slimmable_wavenet
