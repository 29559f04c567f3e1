#include "nam/ModelBuilder.h"

#include "nam/CaptureFiles.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{

using nlohmann::json;
using namespace mossgate::nam::detail;
using namespace wrenamp::test;

struct Built
{
    int count = 0;
    ModelPair models;
    CaptureTraits traits;
};

Built build (const std::string& file, int instanceCount = 1)
{
    Built built;
    built.count = buildModels (file.data(), file.size(), instanceCount, built.models, built.traits);
    return built;
}

std::string refusalOf (const std::string& file)
{
    try
    {
        build (file);
        return "none";
    }
    catch (const std::exception& refusal)
    {
        return refusal.what();
    }
}

float answerTo (nam::DSP& model, float sample)
{
    model.Reset (48000.0, 64);
    float answer = 0.0f;
    auto* in = &sample;
    auto* out = &answer;
    model.process (&in, &out, 1);
    return answer;
}

TEST (ModelBuilder, EveryKindOfFileGivesTheSameModel)
{
    std::vector<std::string> files { exactCapture().dump() };
    for (const auto version : { 1, 2 })
        for (const auto isHalf : { false, true })
            for (const auto isShuffled : { false, true })
                files.push_back (vodoFile (exactCapture(), { version, isHalf, isShuffled }));

    for (const auto& file : files)
        EXPECT_NEAR (answerTo (*build (file).models[0], 0.25f), 0.2310586f, 1e-7f);
}

TEST (ModelBuilder, HostileFilesEndInAMessage)
{
    auto longVersion = exactCapture();
    longVersion["version"] = std::string (200000, '1');
    auto fewWeights = exactCapture();
    fewWeights["weights"].erase (0);
    auto manyWeights = exactCapture();
    manyWeights["weights"].push_back (1.0f);

    const std::pair<std::string, const char*> cases[] = {
        { longVersion.dump(), "unsupported version" },
        { fewWeights.dump(), "provided 7 weights, but the model expects more." },
        { manyWeights.dump(), "assigned 9 weights, but 9 were provided." },
        { std::string (200000, '['), "nested too deeply" },
        { "VODO", "vodo: not a capture" },
        { "", "parse error" },
    };
    for (const auto& [file, message] : cases)
        EXPECT_THAT (refusalOf (file), testing::HasSubstr (message));
}

} // namespace
