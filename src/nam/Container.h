#pragma once

#include "nam/ModelConfig.h"
#include "nam/SlimmableModel.h"

#include <atomic>
#include <mutex>

/** Several captures of one device in different sizes, one of which plays. */
namespace nam::container
{

struct Submodel
{
    /** Serves sizes below this one. */
    double max_value;
    std::unique_ptr<DSP> model;
};

class ContainerModel final : public DSP, public SlimmableModel
{
public:
    /** Sorted by size, the last one for 1.0; throws otherwise. Starts with the last. */
    ContainerModel (std::vector<Submodel> submodels, double expected_sample_rate);

    void prewarm() override;
    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override;
    void Reset (double sampleRate, int maxBufferSize) override;
    void SetPrewarmOnReset (bool prewarmOnReset) override;
    void SetMaxBufferSize (int maxBufferSize) override;

    void SetSlimmableSize (double size) override;
    std::vector<double> GetSlimmableSizeBreakpoints() const override;

private:
    DSP& active() const { return *_submodels[_active_index.load (std::memory_order_acquire)].model; }

    std::vector<Submodel> _submodels;
    std::atomic<std::size_t> _active_index;
    std::mutex _mutex; // of those who reset models, never of process
};

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sampleRate);

} // namespace nam::container
