#pragma once

#include <juce_core/juce_core.h>

#include <array>

namespace mossgate::appkit
{

/** Three numbers of one to six digits with dots between them, and perhaps a "v" in front. */
bool isVersion (const juce::String& text);

/** The numbers as far as the text gives them, the others 0; all 0 when one is too long. */
std::array<int, 3> parseVersion (const juce::String& text);

/** Whether the candidate is a release to offer: it is when the current text is no version at all. */
bool compareVersions (const juce::String& current, const juce::String& candidate);

/** As the user reads it, with a "v" before the number. */
juce::String vPrefixed (const juce::String& text);

} // namespace mossgate::appkit
