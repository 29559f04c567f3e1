#pragma once

#include <juce_core/juce_core.h>

#include <cstdint>
#include <string_view>

namespace wrenamp::platform
{

/** Returns the 64-bit FNV-1a hash. It is fast and the same on every platform, but not secure against attacks. */
constexpr std::uint64_t contentHash (std::string_view bytes) noexcept
{
    std::uint64_t hash = 0xcbf29ce484222325;
    for (const auto byte : bytes)
        hash = (hash ^ static_cast<unsigned char> (byte)) * 0x100000001b3;
    return hash;
}

/** Returns a key that identifies a file by its content. Saved sessions contain such keys, so they must never change. */
inline juce::String contentKey (const juce::MemoryBlock& bytes)
{
    const auto hash = contentHash ({ static_cast<const char*> (bytes.getData()), bytes.getSize() });
    return juce::String::toHexString (static_cast<juce::int64> (hash)).paddedLeft ('0', 16) + "-"
           + juce::String (static_cast<juce::int64> (bytes.getSize()));
}

} // namespace wrenamp::platform
