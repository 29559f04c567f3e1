#pragma once

#include <juce_core/juce_core.h>

/** How the panels write numbers. */
namespace wrenamp
{

inline juce::String wholeText (double value)
{
    return juce::String (juce::roundToInt (value));
}

inline juce::String percentText (double value)
{
    return wholeText (value) + "%";
}

inline juce::String signedText (double value)
{
    return (juce::roundToInt (value) > 0 ? "+" : "") + wholeText (value);
}

/** The part of a typed text that is a number. Many keyboards have a decimal comma. */
inline juce::String typedNumber (const juce::String& text)
{
    return text.replaceCharacter (',', '.').retainCharacters ("0123456789.+-");
}

} // namespace wrenamp
