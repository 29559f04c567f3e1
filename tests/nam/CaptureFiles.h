#pragma once

#include <nlohmann/json.hpp>

#include <initializer_list>
#include <string>
#include <vector>

/** Writes small captures for tests. The program itself only reads them. */
namespace wrenamp::test
{

/** Returns the document of a .nam file. */
nlohmann::json
captureDocument (const std::string& architecture, const nlohmann::json& config, const std::vector<float>& weights);

/** A WaveNet with one channel and one tap. Its output is 0.5 * tanh (2 * input). */
nlohmann::json exactCapture();

struct VodoForm
{
    int version = 2;
    bool isHalf = false;
    bool isShuffled = false;
    std::string metadata = "{}"; // version 2 only
};

/** Returns the document as the bytes of a .vodo file. */
std::string vodoFile (nlohmann::json document, const VodoForm& form = {});

/** Joins the parts of a .vodo file without checking them, so that tests can create invalid files. */
std::string vodoBytes (const VodoForm& form,
                       const std::string& documentText,
                       const std::vector<std::uint32_t>& lengths,
                       const std::string& payload);

} // namespace wrenamp::test
