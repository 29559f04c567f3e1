#pragma once

#include <nlohmann/json.hpp>

#include <cstddef>
#include <map>
#include <string>
#include <vector>

/** Reads the compact capture container, file extension .vodo. None of these functions throws. */
namespace vodo
{

/** A capture document whose weights stay outside it: each "weights" member holds the index of a tensor. */
struct Decoded
{
    nlohmann::json document;
    std::vector<std::vector<float>> tensors;
    bool ok = false;

    /** The tensor that the node's "weights" member names, or null. */
    const std::vector<float>* weightsOf (const nlohmann::json& node) const;
};

[[nodiscard]] Decoded decode (const void* data, std::size_t size, std::size_t maxValues);

/** The same capture as .nam text, weights included; empty on any failure. */
[[nodiscard]] std::string unpack (const void* data, std::size_t size, std::size_t maxBytes);

/** The file's small metadata block as texts, without touching the weights; empty when there is none. The first few
    bytes of a file are enough: 10, and as many again as the 16-bit number at offset 8 says. */
[[nodiscard]] std::map<std::string, std::string> readMeta (const void* data, std::size_t size);

} // namespace vodo
