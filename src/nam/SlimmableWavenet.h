#pragma once

#include "nam/ModelConfig.h"
#include "nam/SlimmableModel.h"
#include "nam/WaveNetParams.h"

#include <atomic>
#include <mutex>

/** A WaveNet that can also run with fewer channels than it was trained with. */
namespace nam::slimmable_wavenet
{

class SlimmableWavenet final : public DSP, public SlimmableModel
{
public:
    /** `per_array_allowed_channels` lists the channel counts that each array can be reduced to, in ascending order and
        ending with its full count. An array with an empty list is never reduced. The model starts at full size with
        `condition_dsp`; later sizes build a new one from `condition_dsp_json`. */
    SlimmableWavenet (std::vector<wavenet::LayerArrayParams> layer_array_params,
                      std::vector<std::vector<int>> per_array_allowed_channels,
                      int in_channels,
                      bool with_head,
                      std::unique_ptr<DSP> condition_dsp,
                      nlohmann::json condition_dsp_json,
                      std::vector<float> weights,
                      double expected_sample_rate);
    ~SlimmableWavenet() override;

    void prewarm() override;
    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override;
    void Reset (double sample_rate, int max_buffer_size) override;
    void SetPrewarmOnReset (bool prewarm_on_reset) override;
    void SetMaxBufferSize (int max_buffer_size) override;

    /** Builds a model of that size on the calling thread. process() switches to it with its next block. */
    void SetSlimmableSize (double size) override;
    std::vector<double> GetSlimmableSizeBreakpoints() const override;

private:
    struct StagedSlimModel
    {
        std::unique_ptr<DSP> model;
        std::vector<int> channels;
        StagedSlimModel* next = nullptr;
    };

    std::unique_ptr<DSP> _create_wavenet_for_channels (const std::vector<int>& channels,
                                                       std::unique_ptr<DSP> condition_dsp) const;
    void _stage_rebuild_model (std::vector<int> channels);
    void _free_retired();
    /** Calls a function for the active and the pending model. Call only while process() does not run. */
    template <typename Function>
    void _for_each_model (const Function& function);

    const std::vector<wavenet::LayerArrayParams> _layer_array_params;
    const std::vector<std::vector<int>> _per_array_allowed_channels;
    const nlohmann::json _condition_dsp_json;
    const std::vector<float> _weights;

    std::unique_ptr<DSP> _active_model;               // used by process()
    std::atomic<StagedSlimModel*> _pending = nullptr; // the next model for process()
    std::atomic<StagedSlimModel*> _retired = nullptr; // linked list of the models that process() has replaced

    std::mutex _mutex;                  // held by all functions that change models, except process()
    std::vector<int> _current_channels; // of the active model, unless process() has switched to a newer one
    std::vector<int> _staged_channels;  // of the last model that was handed to process()
};

/** Returns whether a layer array is marked as slimmable. Throws for an unknown method. */
bool is_slimmable (const nlohmann::json& layer_array);

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config);

} // namespace nam::slimmable_wavenet
