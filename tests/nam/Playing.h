#pragma once

#include "nam/GetDsp.h"

#include <string>
#include <vector>

/** Helpers that load models and run them in blocks. */
namespace wrenamp::test
{

/** Returns pseudo-random values between -scale and scale, always the same ones for the same seed. */
std::vector<float> noise (std::size_t count, float scale = 1.0f, unsigned seed = 1);

/** Runs `input` through the first channel of the model, in blocks of the given lengths in turn. */
std::vector<float> play (nam::DSP& model, std::vector<float> input, const std::vector<int>& blocks);

/** Returns a capture with small random weights, exactly as many as the model needs. */
nlohmann::json randomCapture (const std::string& architecture, const nlohmann::json& config);

/** Returns the error message for an invalid document, or an empty string for a valid one. */
std::string loadErrorOf (const nlohmann::json& document);

} // namespace wrenamp::test
