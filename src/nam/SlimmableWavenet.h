#pragma once

#include "nam/ModelConfig.h"
#include "nam/SlimmableModel.h"
#include "nam/WaveNetParams.h"

#include <atomic>
#include <mutex>

/** A convolutional capture whose layer arrays also work with fewer channels than they were trained with. */
namespace nam::slimmable_wavenet
{

class SlimmableWavenet final : public DSP, public SlimmableModel
{
public:
    /** For each array the channel counts that it may be cut down to, ascending and ending with its own; an empty list
        leaves the array whole. Starts at full size, with the given condition model; smaller ones get a new one each. */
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
    void Reset (double sampleRate, int maxBufferSize) override;
    void SetPrewarmOnReset (bool prewarmOnReset) override;
    void SetMaxBufferSize (int maxBufferSize) override;

    /** Builds the smaller model on the calling thread; process takes it over with its next block. */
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
    /** Runs a function on the model that plays and on the one that waits, while process does not run. */
    template <typename Function>
    void _for_each_model (const Function& function);

    const std::vector<wavenet::LayerArrayParams> _layer_array_params;
    const std::vector<std::vector<int>> _per_array_allowed_channels;
    const nlohmann::json _condition_dsp_json;
    const std::vector<float> _weights;

    std::unique_ptr<DSP> _active_model;               // of process
    std::atomic<StagedSlimModel*> _pending = nullptr; // for process to take
    std::atomic<StagedSlimModel*> _retired = nullptr; // a list of what process has replaced

    std::mutex _mutex;                  // of all but process
    std::vector<int> _current_channels; // of the active model, unless process has taken a newer one since
    std::vector<int> _staged_channels;  // of the last model given to process
};

/** Whether a layer array asks for this kind of model; throws when it asks for one that nobody knows. */
bool is_slimmable (const nlohmann::json& layer_array);

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config);

} // namespace nam::slimmable_wavenet
