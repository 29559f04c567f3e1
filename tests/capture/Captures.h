#pragma once

#include "capture/NamStage.h"

#include <nlohmann/json.hpp>

#include <memory>
#include <string>
#include <vector>

/** Capture files with a known response. */
namespace captures
{

inline std::string
document (const char* architecture, nlohmann::json config, std::vector<float> weights, nlohmann::json extra = {})
{
    nlohmann::json capture { { "version", "0.5.4" },
                             { "architecture", architecture },
                             { "config", std::move (config) },
                             { "weights", std::move (weights) },
                             { "sample_rate", 48000 } };
    capture.merge_patch (extra.is_null() ? nlohmann::json::object() : extra);
    return capture.dump();
}

/** A capture that is a filter with these taps: { 1 } changes nothing, { 0, 0, -2 } doubles the signal, inverts it and
    delays it by two samples. */
inline std::string filter (const std::vector<float>& taps, nlohmann::json extra = {})
{
    return document ("Linear", { { "receptive_field", taps.size() }, { "bias", false } }, taps, std::move (extra));
}

inline std::string withLoudness (double loudnessDb)
{
    return filter ({ 1.0f }, { { "metadata", { { "loudness", loudnessDb } } } });
}

/** A recurrent capture with one cell, whose state decays slowly. */
inline std::string recurrent()
{
    return document ("LSTM",
                     { { "num_layers", 1 }, { "input_size", 1 }, { "hidden_size", 1 } },
                     { 0,
                       0,
                       0,
                       0,
                       1,
                       0,
                       0,
                       0, // gates: of the input and the hidden state
                       0,
                       4,
                       0,
                       2, // their biases
                       0,
                       0, // first states
                       1,
                       0 }); // output
}

/** A capture with an echo after 3000 samples. Its output has a constant offset until it has played for that long. */
inline std::string echoing()
{
    return document (
        "ConvNet",
        { { "channels", 1 }, { "dilations", { 1, 3000 } }, { "batchnorm", false }, { "activation", "LeakyReLU" } },
        { 0.0f, 1.0f, 0.5f, 0.5f, 0.5f, 0.0f, 1.0f, -0.5f }); // two layers of two taps and a bias, then the output's
}

inline mossgate::nam::NamStage::Bytes bytes (const std::string& text)
{
    const auto* data = reinterpret_cast<const std::byte*> (text.data());
    return std::make_shared<const std::vector<std::byte>> (data, data + text.size());
}

} // namespace captures
