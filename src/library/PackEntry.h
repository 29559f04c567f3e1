#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

// The captures of one device as listed in its pack's manifest. Fields are named after the manifest's keys.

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

/** A control whose positions were captured one by one, such as a channel switch or a gain knob. */
struct PackControl
{
    std::string name; // never empty
    ControlRole role = ControlRole::Generic;
    std::vector<std::string> values; // never empty
    std::vector<std::string> labels;
    int sweep = 0; // largest position of a knob; 0 for a switch
};

/** The delay, polarity and all-pass filters that align the clean signal with a capture, as stated in the pack. Values
    measured by the program are not stored here. */
struct RecordedMatch
{
    int lag_samples = 0;            // 0 to 48000
    int polarity = 1;               // 1 or -1
    std::vector<double> allpass_hz; // at most two corners
};

/** One capture file and how to play it. */
struct RigFile
{
    std::string file;                            // path inside the pack, never empty
    std::map<std::string, std::string> settings; // control name to the value it was captured at
    double input_db = 0.0;
    std::optional<int> lag_samples;       // latency relative to the first capture of the device, -48000 to 48000
    std::optional<int> input_lag_samples; // latency relative to the input signal, in the same range
    std::optional<int> polarity;          // 1 or -1
    std::optional<int> epochs;
    std::optional<double> esr; // error-to-signal ratio
    std::optional<RecordedMatch> clean_match;
    double output_db = 0.0;
};

/** The selectors and captures of a device, as the amplifier stage plays them. */
struct PackEntry
{
    std::string name;
    std::string rig_id;
    std::string slot;
    std::vector<PackControl> controls;
    std::vector<RigFile> files;
};

/** Converts a value of one to six digits to a number, ignoring surrounding white space. Returns -1 for any other
    text. */
int stepNumber (const std::string& value);

/** Returns the value stored under the name, or `otherwise` when there is none. */
template <typename Value>
Value valueFor (const std::map<std::string, Value>& values, const std::string& name, Value otherwise = {})
{
    const auto found = values.find (name);
    return found == values.end() ? otherwise : found->second;
}

} // namespace wrenamp::device
