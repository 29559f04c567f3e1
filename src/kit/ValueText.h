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

} // namespace wrenamp
