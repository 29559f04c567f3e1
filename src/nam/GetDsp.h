#pragma once

#include "nam/ModelConfig.h"

#include <optional>

/** Builds models from parsed capture documents. Errors in a document are thrown as exceptions. */
namespace nam
{

/** The contents of a capture document. */
struct dspData
{
    std::string version;
    std::string architecture;
    nlohmann::json config;
    nlohmann::json metadata; // null when the document has none
    std::vector<float> weights;
    double expected_sample_rate = -1.0;
};

/** Values that are set on a model after its construction. */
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
    /** Applies to nested models as well. Empty: keep the default. */
    std::optional<bool> prewarm_on_reset;
};

std::unique_ptr<DSP> get_dsp (const nlohmann::json& document, DspLoadOptions options = {});
/** Also returns the contents of the document. */
std::unique_ptr<DSP> get_dsp (const nlohmann::json& document, dspData& returned, DspLoadOptions options = {});
/** Moves the weights out of `data`. */
std::unique_ptr<DSP> get_dsp (dspData& data, DspLoadOptions options = {});

void populate_dsp_data (const nlohmann::json& document, dspData& out);
std::vector<float> GetWeights (const nlohmann::json& document);
/** Returns -1 when the document gives no sample rate. */
double get_sample_rate_from_nam_file (const nlohmann::json& document);
/** Reads the levels from the "metadata" of a document. A null value counts as missing. */
ModelMetadata read_model_metadata (const std::string& version, double sample_rate, const nlohmann::json& metadata);

void apply_metadata (DSP& model, const ModelMetadata& metadata);

std::unique_ptr<DSP>
create_dsp (std::unique_ptr<ModelConfig> config, std::vector<float> weights, const ModelMetadata& metadata);

} // namespace nam
