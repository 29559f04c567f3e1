#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

// The captures of one device, as its pack lists them. Fields carry the names of the manifest's keys.

namespace wrenamp::device
{

enum class ControlRole
{
    Channel,
    Gain,
    Boost,
    Topology,
    Generic
};

/** A selector of the capture set, such as a channel switch or a gain step. */
struct PackControl
{
    std::string name; // never empty
    ControlRole role = ControlRole::Generic;
    std::vector<std::string> values; // never empty
    std::vector<std::string> labels;
    int sweep = 0;
};

/** How the maker of a pack aligned the clean signal with a capture. What the program measures itself is not stored
 * here. */
struct RecordedMatch
{
    int lag_samples = 0;            // 0 to 48000
    int polarity = 1;               // 1 or -1
    std::vector<double> allpass_hz; // at most two corners
};

/** One capture file and how to play it. */
struct RigFile
{
    std::string file; // its name inside the pack, never empty
    std::map<std::string, std::string> settings;
    double input_db = 0.0;
    std::optional<int> lag_samples; // -48000 to 48000, as the next one
    std::optional<int> input_lag_samples;
    std::optional<int> polarity; // 1 or -1
    std::optional<int> epochs;
    std::optional<double> esr;
    std::optional<RecordedMatch> clean_match;
    double output_db = 0.0;
};

/** What the amplifier stage plays for a captured device. */
struct PackEntry
{
    std::string name;
    std::string rig_id;
    std::string slot;
    std::vector<PackControl> controls;
    std::vector<RigFile> files;
};

/** The number of a value text of one to six digits, white space around it aside; -1 for any other text. */
int stepNumber (const std::string& value);

/** What stands under a name, such as the value of a selector. */
template <typename Value>
Value valueFor (const std::map<std::string, Value>& values, const std::string& name, Value otherwise = {})
{
    const auto found = values.find (name);
    return found == values.end() ? otherwise : found->second;
}

} // namespace wrenamp::device
