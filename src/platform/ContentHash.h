#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <string_view>

namespace wrenamp::platform
{

/** 64-bit FNV-1a: quick and the same everywhere, but no match for somebody who means harm. */
constexpr std::uint64_t contentHash (std::string_view bytes) noexcept
{
    std::uint64_t hash = 0xcbf29ce484222325;
    for (const auto byte : bytes)
        hash = (hash ^ static_cast<unsigned char> (byte)) * 0x100000001b3;
    return hash;
}

/** Names a file by its content: equal bytes have equal keys, in every saved session. */
inline juce::String contentKey (const juce::MemoryBlock& bytes)
{
    const auto hash = contentHash ({ static_cast<const char*> (bytes.getData()), bytes.getSize() });
    return juce::String::toHexString (static_cast<juce::int64> (hash)).paddedLeft ('0', 16) + "-"
           + juce::String (static_cast<juce::int64> (bytes.getSize()));
}

} // namespace wrenamp::platform
