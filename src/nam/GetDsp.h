#pragma once

#include "nam/ModelConfig.h"

#include <optional>

/** From a parsed capture document to a running model. Everything here throws what is wrong with the document. */
namespace nam
{

/** What a capture document holds. */
struct dspData
{
    std::string version;
    std::string architecture;
    nlohmann::json config;
    nlohmann::json metadata; // null when the document has none
    std::vector<float> weights;
    double expected_sample_rate = -1.0;
};

/** What a model is told after it was made. */
struct ModelMetadata
{
    std::string version;
    double sample_rate = -1.0;
    std::optional<double> loudness;
    std::optional<double> input_level;
    std::optional<double> output_level;
};

struct DspLoadOptions
{
    /** Empty: each model keeps its own setting. */
    std::optional<bool> prewarm_on_reset;
};

std::unique_ptr<DSP> get_dsp (const nlohmann::json& document, DspLoadOptions options = {});
/** Also hands the document's content back. */
std::unique_ptr<DSP> get_dsp (const nlohmann::json& document, dspData& returned, DspLoadOptions options = {});
/** Takes the weights out of the data. */
std::unique_ptr<DSP> get_dsp (dspData& data, DspLoadOptions options = {});

void populate_dsp_data (const nlohmann::json& document, dspData& out);
std::vector<float> GetWeights (const nlohmann::json& document);
/** -1 when the document names no rate. */
double get_sample_rate_from_nam_file (const nlohmann::json& document);
/** The levels that a document's "metadata" holds; null counts as absent. */
ModelMetadata read_model_metadata (const std::string& version, double sampleRate, const nlohmann::json& metadata);

void apply_metadata (DSP& model, const ModelMetadata& metadata);

std::unique_ptr<DSP>
create_dsp (std::unique_ptr<ModelConfig> config, std::vector<float> weights, const ModelMetadata& metadata);

} // namespace nam
