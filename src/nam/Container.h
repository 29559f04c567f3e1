#pragma once

#include "nam/ModelConfig.h"
#include "nam/SlimmableModel.h"

#include <atomic>
#include <mutex>

/** A model that contains several sizes of the same capture and runs one of them. */
namespace nam::container
{

struct Submodel
{
    /** This submodel is selected for sizes below this value. */
    double max_value;
    std::unique_ptr<DSP> model;
};

class ContainerModel final : public DSP, public SlimmableModel
{
public:
    /** Throws unless the submodels are sorted by max_value and the last one reaches 1.0. Starts with the last one. */
    ContainerModel (std::vector<Submodel> submodels, double expected_sample_rate);

    void prewarm() override;
    void process (float** input, float** output, int num_frames) override;
    int GetPrewarmSamples() override;
    void Reset (double sample_rate, int max_buffer_size) override;
    void SetPrewarmOnReset (bool prewarm_on_reset) override;
    void SetMaxBufferSize (int max_buffer_size) override;

    void SetSlimmableSize (double size) override;
    std::vector<double> GetSlimmableSizeBreakpoints() const override;

private:
    DSP& _active() const { return *_submodels[_active_index.load (std::memory_order_acquire)].model; }

    std::vector<Submodel> _submodels;
    std::atomic<std::size_t> _active_index;
    std::mutex _mutex; // held while a model is reset or selected, never by process()
};

std::unique_ptr<ModelConfig> create_config (const nlohmann::json& config, double sample_rate);

} // namespace nam::container
