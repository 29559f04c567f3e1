#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <string_view>

namespace mossgate::appkit
{

/** The newest release according to a web service. Responses are untrusted: the functions below return nothing when a
    response is invalid. */
struct Release
{
    juce::String version; // without a "v"
    juce::String url;     // on the service's own host, or empty
    juce::String text;
};

/** Returns true for "https://" and a host name without anything else. */
bool isServiceAddress (const juce::String& address);

/** Reads a response of the vendor's release service: one JSON object without nested objects or arrays. */
std::optional<Release> readServiceResponse (std::string_view body, const juce::String& serviceAddress);

/** Reads a response of the code-hosting service: a single release, or, if there is a tag prefix, a list of releases,
    from which the highest version is returned. */
std::optional<Release>
readCodeHostResponse (std::string_view body, const juce::String& tagPrefix, const juce::String& pagesAddress);

} // namespace mossgate::appkit
