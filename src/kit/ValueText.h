#pragma once

#include <juce_core/juce_core.h>

#include <cmath>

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

/** Whether it is whole once it is rounded to one decimal place. */
inline bool isWholeNumber (double value)
{
    return std::abs (value - std::round (value)) < 0.05;
}

/** With one decimal place, unless that is 0. */
inline juce::String shortText (double value)
{
    return isWholeNumber (value) ? wholeText (value) : juce::String (value, 1);
}

/** A gain or level, with its sign. */
inline juce::String decibelText (double db)
{
    return (db > 0.05 ? "+" : "") + shortText (db);
}

/** The part of a typed text that is a number. Many keyboards have a decimal comma. */
inline juce::String typedNumber (const juce::String& text)
{
    return text.replaceCharacter (',', '.').retainCharacters ("0123456789.+-");
}

} // namespace wrenamp
