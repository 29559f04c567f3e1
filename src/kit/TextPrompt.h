#pragma once

#include <juce_core/juce_core.h>

#include <functional>

namespace mossgate::appkit
{

/** Asks for a line of text in a dialog. The callback gets the trimmed text if it was confirmed and is not empty. */
void textPrompt (const juce::String& title,
                 const juce::String& initialText,
                 std::function<void (const juce::String&)> confirmed);

} // namespace mossgate::appkit
