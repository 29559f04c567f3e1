#pragma once

#include <juce_core/juce_core.h>

#include <cmath>

/** Conversion between numbers and text in the panels. */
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

/** Returns whether the value is whole when rounded to one decimal place. */
inline bool isWholeNumber (double value)
{
    return std::abs (value - std::round (value)) < 0.05;
}

/** Returns the value with one decimal place, or without it if that digit is 0. */
inline juce::String shortText (double value)
{
    return isWholeNumber (value) ? wholeText (value) : juce::String (value, 1);
}

/** Returns the text for a gain or level in dB. Positive values start with "+". */
inline juce::String decibelText (double db)
{
    return (db > 0.05 ? "+" : "") + shortText (db);
}

/** Removes everything but the number from a typed text. Accepts a decimal comma, as on many keyboards. */
inline juce::String typedNumber (const juce::String& text)
{
    return text.replaceCharacter (',', '.').retainCharacters ("0123456789.+-");
}

} // namespace wrenamp
