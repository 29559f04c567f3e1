#pragma once

#include <nlohmann/json.hpp>

#include <initializer_list>
#include <string>
#include <vector>

/** Small captures for tests; the program itself only reads them. */
namespace wrenamp::test
{

/** A capture document as a .nam file holds it. */
nlohmann::json
captureDocument (const std::string& architecture, const nlohmann::json& config, const std::vector<float>& weights);

/** One convolution of one tap in one channel: its output is 0.5 * tanh (2 * input). */
nlohmann::json exactCapture();

struct VodoForm
{
    int version = 2;
    bool isHalf = false;
    bool isShuffled = false;
    std::string metadata = "{}"; // version 2 only
};

/** The same document as a .vodo file. */
std::string vodoFile (nlohmann::json document, const VodoForm& form = {});

/** The parts of a .vodo file put together as they are, right or wrong. */
std::string vodoBytes (const VodoForm& form,
                       const std::string& documentText,
                       const std::vector<std::uint32_t>& lengths,
                       const std::string& payload);

} // namespace wrenamp::test
