#pragma once

#include <juce_core/juce_core.h>

#include <functional>

namespace mossgate::appkit
{

/** Asks for one line of text in a small window. The callback gets it without blanks around it, and only when something
    is left and was confirmed. */
void textPrompt (const juce::String& title,
                 const juce::String& initialText,
                 std::function<void (const juce::String&)> confirmed);

} // namespace mossgate::appkit
