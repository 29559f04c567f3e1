#include "library/RigManifest.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

using namespace wrenamp::device;
using testing::ElementsAre;
using testing::Pair;
using Json = nlohmann::json;

namespace
{

struct Reading
{
    DeviceLibrary::Rig rig;
    bool ok = false;
};

Reading read (const std::string& text)
{
    Reading result;
    result.rig = readRigJson (text, result.ok);
    return result;
}

/** An array; braces around a single Json would only copy it. */
template <typename... Elements>
Json list (const Elements&... elements)
{
    auto array = Json::array();
    (array.push_back (elements), ...);
    return array;
}

/** A manifest with the given chain; `more` adds or replaces members of the root. */
std::string manifest (const Json& chain, const Json& more = Json::object())
{
    Json root {
        { "format", "wrenrig" }, { "schema", 5 }, { "rig_id", "id-1" }, { "name", "Loud One" }, { "chain", chain }
    };
    root.update (more);
    return root.dump();
}

/** Reads a pack of one captured device with these members. */
Reading readCaptured (Json members)
{
    members["kind"] = "nam";
    return read (manifest (list (members)));
}

Json step (const char* value, Json more = Json::object())
{
    more["value"] = value;
    return more;
}

const Json bell { { "type", "bell" }, { "hz", 1000 }, { "q", 1 }, { "range_db", { -10, 10 } } };

Json with (Json object, const Json& more)
{
    object.update (more);
    return object;
}

Json sweptKnob (const Json& sections, const Json& more = Json::object())
{
    return with ({ { "name", "mid" }, { "sweep", 10 }, { "reference", "5" }, { "sections", sections } }, more);
}

/** A switch that sets the frequency of the section that names it. */
Json frequencySwitch (const Json& more = Json::object())
{
    return with ({ { "name", "mid freq" },
                   { "reference", "b" },
                   { "positions", list (step ("a", { { "hz", 500 } }), step ("b", { { "hz", 1000 } })) } },
                 more);
}

Json curveSwitch (const Json& more = Json::object())
{
    const Json positions = list (step ("off", { { "db", { 0, 0 } } }), step ("on", { { "db", { 3, 6 } } }));
    return with (
        { { "name", "bright" }, { "reference", "off" }, { "grid", { { "points", 2 } } }, { "positions", positions } },
        more);
}

} // namespace

TEST (RigManifest, RejectsInvalidAndUnknownFormats)
{
    const std::pair<std::string, bool> cases[] = {
        { manifest (Json::array()), true },
        { manifest (Json::array(), { { "schema", 1 } }), true },
        { manifest (Json::array(), { { "schema", 6 } }), false },
        { manifest (Json::array(), { { "schema", 2.0 } }), false },
        { manifest (Json::array(), { { "schema", "1" } }), false },
        { manifest (Json::array(), { { "schema", 4294967297 } }), false },
        { manifest (Json::array(), { { "format", "WrenRig" } }), false },
        { R"({"format":"wrenrig","chain":[]})", true },
        { R"({"format":"wrenrig","chain":[]} x)", false },
        { R"({"format":"wrenrig","chain":[])", false },
        { "[]", false },
        { "", false },
        { std::string (100000, '['), false },
    };
    for (const auto& [text, accepted] : cases)
        EXPECT_EQ (read (text).ok, accepted) << text.substr (0, 200);
}

TEST (RigManifest, KeepsTheMetadataOfAPackWithoutAChain)
{
    const auto pack = read (manifest (nullptr, { { "url", "http://example.com" } }));
    EXPECT_FALSE (pack.ok);
    EXPECT_EQ (pack.rig.rig_id, "id-1");
    EXPECT_EQ (pack.rig.url, "");
}

TEST (RigManifest, ReadsACapturedDevice)
{
    const auto pack = readCaptured (
        { { "slot", "amp" },
          { "gear", { { "make", "Acme" }, { "year", 1968 }, { "url", "https://acme.example" } } },
          { "high_pass", { { "hz", 80 }, { "db_per_oct", 12 } } },
          { "low_pass", { { "hz", 8000 }, { "db_per_oct", 12.0 } } },
          { "controls",
            { { { "name", "gain" }, { "role", "gain" }, { "values", { 1, "b", Json::object(), nullptr } } },
              { { "name", "empty" }, { "values", Json::array() } },
              { { "values", { 1 } } } } },
          { "files",
            { { { "file", "a.nam" },
                { "settings", { { "gain", 2 }, { "bright", true }, { "x", Json::array() } } },
                { "output_db", -3.5 },
                { "lag_samples", -48000 },
                { "input_lag_samples", 48001 },
                { "polarity", 0 },
                { "epochs", -1 },
                { "esr", 0.01 },
                { "clean_match", { { "lag_samples", 3 }, { "polarity", -1 }, { "allpass_hz", { 200 } } } } },
              { { "output_db", 1 } } } } });

    ASSERT_TRUE (pack.ok);
    ASSERT_EQ (pack.rig.chain.size(), 1u);
    const auto& device = pack.rig.chain[0];
    EXPECT_EQ (device.gear.year, 1968);
    EXPECT_EQ (device.gear.url, "https://acme.example");
    EXPECT_EQ (device.high_pass.hz, 80.0);
    EXPECT_EQ (device.high_pass.placement, "post");
    EXPECT_EQ (device.low_pass.hz, 0.0) << "a slope written as 12.0 is no slope";

    EXPECT_EQ (device.entry.name, "Loud One");
    EXPECT_EQ (device.entry.rig_id, "id-1");
    ASSERT_EQ (device.entry.controls.size(), 1u);
    EXPECT_EQ (device.entry.controls[0].role, ControlRole::Gain);
    EXPECT_THAT (device.entry.controls[0].values, ElementsAre ("1", "b", "null"));

    ASSERT_EQ (device.entry.files.size(), 1u);
    const auto& file = device.entry.files[0];
    EXPECT_THAT (file.settings, ElementsAre (Pair ("bright", "true"), Pair ("gain", "2")));
    EXPECT_EQ (file.output_db, -3.5);
    EXPECT_EQ (file.lag_samples, -48000);
    EXPECT_FALSE (file.input_lag_samples || file.polarity || file.epochs);
    EXPECT_EQ (file.esr, 0.01);
    ASSERT_TRUE (file.clean_match);
    EXPECT_EQ (file.clean_match->polarity, -1);
    EXPECT_THAT (file.clean_match->allpass_hz, ElementsAre (200.0));
}

TEST (RigManifest, IgnoresAnIncompleteCleanMatch)
{
    const Json broken[] = { { { "lag_samples", 1 } },
                            { { "lag_samples", -1 }, { "polarity", 1 } },
                            { { "lag_samples", 1 }, { "polarity", 0 } },
                            { { "lag_samples", 1 }, { "polarity", 1 }, { "allpass_hz", { 1, 2, 3 } } },
                            { { "lag_samples", 1 }, { "polarity", 1 }, { "allpass_hz", { 0.5 } } } };
    for (const auto& match : broken)
    {
        const auto pack = readCaptured ({ { "files", { { { "file", "a.nam" }, { "clean_match", match } } } } });
        EXPECT_FALSE (pack.rig.chain.at (0).entry.files.at (0).clean_match) << match;
    }
}

TEST (RigManifest, ReadsOnlyTheFieldsOfEachDeviceKind)
{
    const Json everything { { "files", { "room.wav", 3 } },
                            { "model", "graphic" },
                            { "hidden", { "low", 1 } },
                            { "defaults", { { "low", 1.5 } } },
                            { "tone", list (curveSwitch()) } };
    const auto pack = read (manifest (list (with (everything, { { "kind", "ir" } }),
                                            7,
                                            with (everything, { { "kind", "eq" } }),
                                            with (everything, { { "kind", "NAM" } }))));
    ASSERT_TRUE (pack.ok);
    ASSERT_EQ (pack.rig.chain.size(), 3u);

    const auto& ir = pack.rig.chain[0];
    EXPECT_THAT (ir.files, ElementsAre ("room.wav"));
    EXPECT_EQ (ir.model, "");

    const auto& eq = pack.rig.chain[1];
    EXPECT_TRUE (eq.files.empty());
    EXPECT_EQ (eq.model, "graphic");
    EXPECT_THAT (eq.hidden, ElementsAre ("low"));
    EXPECT_THAT (eq.defaults, ElementsAre (Pair ("low", "1.5")));

    const auto& other = pack.rig.chain[2];
    EXPECT_EQ (other.kind, DeviceKind::Other);
    EXPECT_EQ (other.kind_name, "NAM");
    EXPECT_TRUE (other.tone.empty() && other.files.empty());
}

TEST (ToneManifest, RejectsContradictoryKnobs)
{
    const auto swept = [] (const Json& more) { return sweptKnob (list (with (bell, more))); };
    const Json follower = swept ({ { "hz_by", "mid freq" } });

    const std::pair<const char*, Json> cases[] = {
        { "positions and sections", list (Json { { "positions", Json::array() }, { "sections", Json::array() } }) },
        { "two kinds in one position",
          list (curveSwitch ({ { "positions", list (step ("a", { { "db", { 1 } }, { "hz", 1 } })) } })) },
        { "positions of two kinds",
          list (
              curveSwitch ({ { "positions", list (step ("a", { { "db", { 1 } } }), step ("b", { { "hz", 1 } })) } })) },
        { "a sweep without places", list (curveSwitch ({ { "sweep", 10 } })) },
        { "a switch with places", list (curveSwitch ({ { "positions", list (step ("a", { { "norm", 0 } })) } })) },
        { "a fixed section that moves",
          list (curveSwitch ({ { "positions", list (step ("a", { { "sections", list (bell) } })) } })) },
        { "a frequency knob that nothing follows", list (frequencySwitch()) },
        { "a frequency knob with two followers", list (frequencySwitch(), follower, follower) },
        { "a follower of a curve knob", list (curveSwitch(), swept ({ { "hz_by", "bright" } })) },
        { "a follower of nobody", list (follower) },
        { "a follower with an empty name", list (swept ({ { "hz_by", "" } })) },
        { "two sources of a frequency",
          list (frequencySwitch(), swept ({ { "hz_by", "mid freq" }, { "hz_at", { 1, 2 } } })) },
        { "frequencies that disagree", list (frequencySwitch ({ { "reference", "a" } }), follower) },
        { "a name used twice",
          list (frequencySwitch (
                    { { "positions", list (step ("b", { { "hz", 1000 } }), step ("b", { { "hz", 2000 } })) } }),
                follower) },
        { "two sources of a width",
          list (frequencySwitch ({ { "positions",
                                     list (step ("a", { { "hz", 500 }, { "q", 1 } }),
                                           step ("b", { { "hz", 1000 }, { "q", 1 } })) } }),
                swept ({ { "hz_by", "mid freq" }, { "q_at", { 1, 2 } } })) },
    };
    for (const auto& [name, tone] : cases)
    {
        const auto pack = readCaptured ({ { "tone", tone } });
        EXPECT_FALSE (pack.ok) << name;
        EXPECT_EQ (pack.rig.rig_id, "") << name;
    }
}

TEST (ToneManifest, SkipsIncompleteKnobs)
{
    const Json shortCurve = step ("on", { { "db", { 3 } } });
    const std::tuple<const char*, Json, bool> cases[] = {
        { "a switch", curveSwitch(), true },
        { "one position left",
          curveSwitch ({ { "positions", list (step ("off", { { "db", { 0, 0 } } }), shortCurve) } }),
          false },
        { "an unknown reference", curveSwitch ({ { "reference", "up" } }), false },
        { "no grid", curveSwitch ({ { "grid", Json::object() } }), false },
        { "no name", curveSwitch ({ { "name", "" } }), false },
        { "a sweeping knob", sweptKnob (list (bell)), true },
        { "a padded step", sweptKnob (list (bell), { { "reference", " 7 " } }), true },
        { "a step too far", sweptKnob (list (bell), { { "reference", "11" } }), false },
        { "a step below", sweptKnob (list (bell), { { "reference", "-1" } }), false },
        { "half a number", sweptKnob (list (bell), { { "reference", "5a" } }), false },
        { "a long number", sweptKnob (list (bell), { { "reference", "0000005" } }), false },
        { "a section without width", sweptKnob (list (bell, with (bell, { { "q", 0 } }))), false },
        { "a range of one end", sweptKnob (list (with (bell, { { "range_db", { 1 } } }))), false },
    };
    for (const auto& [name, knob, kept] : cases)
    {
        const auto pack = readCaptured ({ { "tone", list (knob, curveSwitch ({ { "name", "other" } })) } });
        ASSERT_TRUE (pack.ok) << name;
        const auto& tone = pack.rig.chain[0].tone;
        EXPECT_EQ (tone.size(), kept ? 2u : 1u) << name;
        EXPECT_EQ (tone.back().name, "other") << name;
    }
}

TEST (ToneManifest, ReadsTheValuesOfKnobs)
{
    const Json tilt { { "type", "tilt" }, { "hz", 700 }, { "q", 1 }, { "gain_db", 3 }, { "pivot", 1.5 } };
    const Json voice {
        { "name", "voice" },
        { "reference", "a" },
        { "default", "b" },
        { "positions", { step ("a", { { "sections", list (tilt) } }), step ("b", { { "sections", Json::array() } }) } }
    };
    const auto follower = with (bell, { { "hz_by", "mid freq" } });
    const auto moving = with (
        bell, { { "type", "tilt" }, { "pivot", 1.5 }, { "hz_at", { 1000, 2000 } }, { "range_db", { -7000, 10 } } });
    const auto pack = readCaptured ({ { "tone",
                                        { sweptKnob ({ follower, moving }, { { "reference", " 7 " } }),
                                          frequencySwitch ({ { "placement", "pre" }, { "default", "nowhere" } }),
                                          voice } } });
    ASSERT_TRUE (pack.ok);
    const auto& tone = pack.rig.chain[0].tone;
    ASSERT_EQ (tone.size(), 3u);

    EXPECT_EQ (tone[0].reference, "7");
    EXPECT_EQ (tone[0].sections[0].hz_by, "mid freq");
    EXPECT_EQ (tone[0].sections[1].pivot, 1.5);
    EXPECT_THAT (tone[0].sections[1].hz_at, ElementsAre (0.0, 2000.0));
    EXPECT_THAT (tone[0].sections[1].range_db, ElementsAre (-40.0, 10.0));
    EXPECT_EQ (tone[1].placement, "post");
    EXPECT_EQ (tone[1].default_value, "");
    EXPECT_EQ (tone[1].positions[1].hz, 1000.0);
    EXPECT_EQ (tone[2].default_value, "b");
    EXPECT_EQ (tone[2].positions[0].sections[0].pivot, 1.0);
}

TEST (ToneManifest, RemovesAFrequencyKnobTogetherWithItsGainKnob)
{
    // The control with the section is skipped because of its invalid reference, so the frequency control has nothing to
    // set.
    const auto pack = readCaptured (
        { { "tone",
            list (frequencySwitch(),
                  sweptKnob (list (with (bell, { { "hz_by", "mid freq" } })), { { "reference", "99" } })) } });
    ASSERT_TRUE (pack.ok);
    EXPECT_TRUE (pack.rig.chain[0].tone.empty());

    // The frequency control is skipped because of its invalid reference, so the section keeps its own frequency.
    const auto kept = readCaptured ({ { "tone",
                                        list (frequencySwitch ({ { "reference", "z" } }),
                                              sweptKnob (list (with (bell, { { "hz_by", "mid freq" } })))) } });
    ASSERT_TRUE (kept.ok);
    ASSERT_EQ (kept.rig.chain[0].tone.size(), 1u);
    EXPECT_EQ (kept.rig.chain[0].tone[0].sections[0].hz_by, "");
}

TEST (ToneManifest, ReadsBlendKnobs)
{
    const Json ends = list (step ("dry", { { "dry_db", 0 }, { "wet_db", -120 } }),
                            step ("wet", { { "dry_db", -120 }, { "wet_db", 0 } }));
    const Json mix { { "name", "mix" }, { "polarity", -3 }, { "dry", { 1, "x", 2 } }, { "positions", ends } };
    const Json half { { "name", "half" }, { "positions", list (step ("dry", { { "dry_db", 0 } })) } };
    const Json knob {
        { "name", "knob" }, { "sweep", 10 }, { "polarity", 0 }, { "positions", list (step ("0", { { "norm", 0.5 } })) }
    };
    const auto pack = readCaptured ({ { "blend", { mix, half, knob } } });
    ASSERT_TRUE (pack.ok);
    const auto& blend = pack.rig.chain[0].blend;
    ASSERT_EQ (blend.size(), 2u);
    EXPECT_EQ (blend[0].polarity, -1);
    EXPECT_THAT (blend[0].dry, ElementsAre (1.0, 2.0));
    EXPECT_EQ (blend[0].positions[0].wet_db, -120.0);
    EXPECT_EQ (blend[1].name, "knob");
    EXPECT_EQ (blend[1].polarity, 1);
    EXPECT_EQ (blend[1].positions[0].norm, 0.5);
    EXPECT_EQ (blend[1].positions[0].dry_db, -120.0);
}
