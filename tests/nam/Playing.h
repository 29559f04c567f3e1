#pragma once

#include "nam/GetDsp.h"

#include <string>
#include <vector>

/** Runs models the way a host does. */
namespace wrenamp::test
{

/** The same numbers for the same seed, between -scale and scale. */
std::vector<float> noise (std::size_t count, float scale = 1.0f, unsigned seed = 1);

/** What the first channel gives for an input in the first, in blocks of the given lengths in turn. */
std::vector<float> play (nam::DSP& model, std::vector<float> input, const std::vector<int>& blocks);

/** A capture with as many small random weights as the model wants. */
nlohmann::json randomCapture (const std::string& architecture, const nlohmann::json& config);

/** The message of the refusal, or nothing when the document makes a model. */
std::string refusalOf (const nlohmann::json& document);

} // namespace wrenamp::test
