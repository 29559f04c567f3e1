#include "nam/Version.h"

#include <algorithm>
#include <iostream>
#include <sstream>
#include <stdexcept>

namespace nam
{

namespace
{

constexpr Version oldestSupported { 0, 5, 0 };
constexpr Version newestSupported { 0, 7, 0 };

/** Returns whether the text consists of three numbers separated by dots. A std::regex would recurse for every
    character, so a long text from a file could exhaust the stack. */
bool isPlainVersion (const std::string& text)
{
    int dots = 0;
    bool digitBefore = false;
    for (const auto c : text)
    {
        const auto isDigit = c >= '0' && c <= '9';
        if (! isDigit && (c != '.' || ! digitBefore))
            return false;
        dots += isDigit ? 0 : 1;
        digitBefore = isDigit;
    }
    return dots == 2 && digitBefore;
}

} // namespace

Version ParseVersion (const std::string& text)
{
    std::istringstream stream (text);
    std::string major, minor, patch;
    std::getline (stream, major, '.');
    std::getline (stream, minor, '.');
    std::getline (stream, patch);

    Version version;
    try
    {
        version = { std::stoi (major), std::stoi (minor), std::stoi (patch) };
    }
    catch (const std::invalid_argument&)
    {
        throw std::invalid_argument ("Invalid version string: " + text);
    }
    catch (const std::out_of_range&)
    {
        throw std::out_of_range ("Version string out of range: " + text);
    }

    if (std::min ({ version.major, version.minor, version.patch }) < 0)
        throw std::invalid_argument ("Negative version component: " + text);
    return version;
}

SupportLevel is_version_supported (const std::string& text)
{
    if (! isPlainVersion (text))
        return SupportLevel::unsupported;

    const auto version = ParseVersion (text);
    if (version < oldestSupported || version.major > newestSupported.major || version.minor > newestSupported.minor)
        return SupportLevel::unsupported;
    return version > newestSupported ? SupportLevel::partial : SupportLevel::full;
}

void verify_config_version (const std::string& version)
{
    const auto level = is_version_supported (version);
    if (level == SupportLevel::unsupported)
        throw std::runtime_error ("Model config is an unsupported version " + version + ".");
    if (level == SupportLevel::partial)
        std::cerr << "Model config is a partially-supported version " << version
                  << ". Continuing with partial support.\n";
}

} // namespace nam
