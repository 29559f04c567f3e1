#pragma once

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

} // namespace wrenamp::platform
