#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <string_view>

namespace mossgate::appkit
{

/** What a web service says about the newest release. Its answers are strangers' work: what does not look as it should
    is refused as a whole. */
struct Release
{
    juce::String version; // without a "v"
    juce::String url;     // on the service's own host, or empty
    juce::String text;
};

/** "https://" and a host name, and nothing else. */
bool isServiceAddress (const juce::String& address);

/** The makers' release service: one flat object. */
std::optional<Release> readServiceAnswer (std::string_view body, const juce::String& serviceAddress);

/** The code-hosting service: one release, or with a tag prefix the list of all of which the highest counts. */
std::optional<Release>
readCodeHostAnswer (std::string_view body, const juce::String& tagPrefix, const juce::String& pagesAddress);

} // namespace mossgate::appkit
