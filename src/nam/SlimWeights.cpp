#include "nam/SlimWeights.h"

#include "nam/WeightCursor.h"

#include <algorithm>

namespace nam::slimmable_wavenet
{

namespace
{

using wavenet::FiLMParams;
using wavenet::GatingMode;
using wavenet::LayerArrayParams;

/** The size of one dimension of a matrix, before and after slimming. */
struct Dimension
{
    int full;
    int kept;

    Dimension operator* (int factor) const { return { full * factor, kept * factor }; }
};

class Slicer
{
public:
    explicit Slicer (const std::vector<float>& weights) : source (weights) {}

    /** Copies the kept part of a weight matrix and its biases. Rows are outputs; each entry has `taps` weights. */
    void slice (Dimension rows, Dimension columns, bool bias, int taps = 1)
    {
        for (int row = 0; row < rows.full; ++row)
            for (int column = 0; column < columns.full; ++column)
                for (int tap = 0; tap < taps; ++tap)
                    take (row < rows.kept && column < columns.kept);
        for (int row = 0; bias && row < rows.full; ++row)
            take (row < rows.kept);
    }

    void sliceFiLM (const FiLMParams& film, Dimension rows, int condition_size)
    {
        if (film.active)
            slice (rows * (film.shift ? 2 : 1), { condition_size, condition_size }, true);
    }

    void take (bool isKept)
    {
        const auto weight = source.next();
        if (isKept)
            kept.push_back (weight);
    }

    std::vector<float> kept;

private:
    WeightCursor source;
};

void requireSliceable (const LayerArrayParams& array)
{
    const auto require = [] (bool isMet, const char* message)
    {
        if (! isMet)
            throw std::runtime_error (std::string ("SlimmableWavenet: ") + message);
    };
    require (array.head_kernel_size == 1,
             "head rechannel kernel_size must be 1 (slimming with head kernel_size > 1 is not implemented)");
    require (array.groups_input == 1, "groups_input > 1 not supported");
    require (array.groups_input_mixin == 1, "groups_input_mixin > 1 not supported");
    require (! array.layer1x1.active || array.layer1x1.groups == 1, "layer1x1 groups > 1 not supported");
    require (! array.head1x1.active || array.head1x1.groups == 1, "head1x1 groups > 1 not supported");
}

void sliceLayer (
    Slicer& slicer, const LayerArrayParams& array, std::size_t layer, Dimension channels, Dimension bottleneck)
{
    const auto condition = array.condition_size;
    const Dimension wholeCondition { condition, condition };
    const Dimension wholeHead { array.head1x1.out_channels, array.head1x1.out_channels };
    const auto gate = bottleneck * (array.gating_modes[layer] == GatingMode::none ? 1 : 2);

    slicer.slice (gate, channels, true, array.kernel_sizes[layer]);
    slicer.slice (gate, wholeCondition, false);
    if (array.layer1x1.active)
        slicer.slice (channels, bottleneck, true);
    if (array.head1x1.active)
        slicer.slice (wholeHead, bottleneck, true);

    slicer.sliceFiLM (array.conv_pre_film, channels, condition);
    slicer.sliceFiLM (array.conv_post_film, gate, condition);
    slicer.sliceFiLM (array.input_mixin_pre_film, wholeCondition, condition);
    slicer.sliceFiLM (array.input_mixin_post_film, gate, condition);
    slicer.sliceFiLM (array.activation_pre_film, gate, condition);
    slicer.sliceFiLM (array.activation_post_film, bottleneck, condition);
    slicer.sliceFiLM (array.layer1x1_post_film, channels, condition);
    slicer.sliceFiLM (array.head1x1_post_film, wholeHead, condition);
}

} // namespace

SlimmedWavenet
slim (const std::vector<LayerArrayParams>& full, const std::vector<float>& weights, const std::vector<int>& channels)
{
    SlimmedWavenet result { full, {} };
    Slicer slicer (weights);

    for (std::size_t i = 0; i < full.size(); ++i)
    {
        const auto& array = full[i];
        requireSliceable (array);

        const Dimension rows { array.channels, channels[i] };
        const Dimension bottleneck { array.bottleneck,
                                     array.layer1x1.active
                                         ? std::max (1, channels[i] * array.bottleneck / array.channels)
                                         : channels[i] };
        const Dimension input { array.input_size, i == 0 ? array.input_size : channels[i - 1] };
        const Dimension head { array.head_size, i + 1 == full.size() ? array.head_size : channels[i + 1] };

        slicer.slice (rows, input, false);
        for (std::size_t layer = 0; layer < array.num_layers(); ++layer)
            sliceLayer (slicer, array, layer, rows, bottleneck);
        slicer.slice (head,
                      array.head1x1.active ? Dimension { array.head_rows(), array.head_rows() } : bottleneck,
                      array.head_bias);

        auto& slimmed = result.layer_array_params[i];
        slimmed.input_size = input.kept;
        slimmed.channels = rows.kept;
        slimmed.bottleneck = bottleneck.kept;
        slimmed.head_size = head.kept;
    }

    slicer.take (true); // the head scale
    result.weights = std::move (slicer.kept);
    return result;
}

} // namespace nam::slimmable_wavenet
