#pragma once

#include <compare>
#include <string>

/** Checks the format version of capture documents. */
namespace nam
{

struct Version
{
    int major = 0;
    int minor = 0;
    int patch = 0;

    friend auto operator<=> (const Version&, const Version&) = default;
};

enum class SupportLevel
{
    unsupported,
    partial,
    full
};

/** Throws std::invalid_argument or std::out_of_range if the text is not a version. */
Version ParseVersion (const std::string& text);

SupportLevel is_version_supported (const std::string& version);

/** Throws when the version is unsupported and warns on standard error when it is partly supported. */
void verify_config_version (const std::string& version);

} // namespace nam
