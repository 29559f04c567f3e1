#pragma once

#include <juce_core/juce_core.h>

#include <array>

namespace mossgate::appkit
{

/** Returns true for three numbers of one to six digits, separated by dots. A "v" may stand before them. */
bool isVersion (const juce::String& text);

/** Returns the three numbers of a version. Missing ones are 0; if one has more than six digits, all are 0. */
std::array<int, 3> parseVersion (const juce::String& text);

/** Returns true when the candidate is a newer version. If `current` is not a version, any one above 0.0.0 is newer. */
bool compareVersions (const juce::String& current, const juce::String& candidate);

/** Returns the version for display, with a "v" before the number. */
juce::String vPrefixed (const juce::String& text);

} // namespace mossgate::appkit
