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

    /** Returns the tensor that the "weights" member of the node refers to, or nullptr. */
    const std::vector<float>* weightsOf (const nlohmann::json& node) const;
};

[[nodiscard]] Decoded decode (const void* data, std::size_t size, std::size_t maxValues);

/** Returns the capture as the text of a .nam file, weights included. Returns an empty string on any failure. */
[[nodiscard]] std::string unpack (const void* data, std::size_t size, std::size_t maxBytes);

/** Returns the file's metadata as text, or an empty map when there is none. The start of a file is enough: 10 bytes
    plus the number that the 16-bit integer at offset 8 gives. */
[[nodiscard]] std::map<std::string, std::string> readMeta (const void* data, std::size_t size);

} // namespace vodo
