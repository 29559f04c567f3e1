#pragma once

#include <array>
#include <cstdint>

/** Version information of this build, to be updated for each release. */
namespace wrenamp::build
{

inline constexpr const char* commit = "1803587c";
inline constexpr std::int64_t utcTime = 20261201153544; // YYYYMMDDhhmmss
inline constexpr bool hasLocalChanges = false;

struct Component
{
    const char* name;
    const char* version;
};

/** The vendor's own libraries. */
inline constexpr std::array<Component, 5> components { { { "mossgate-core", "v0.70.0" },
                                                         { "mossgate-guitar-core", "v0.19.0" },
                                                         { "mossgate-appkit", "v0.32.2" },
                                                         { "vodo", "v5.3.0" },
                                                         { "neural-core", "v0.5.4" } } };

} // namespace wrenamp::build
