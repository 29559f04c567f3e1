#pragma once

#include "tables/Palette.h"

/** What the pictures of the effects share. */
namespace wrenamp
{

inline void fillPicture (juce::Graphics& g, juce::Rectangle<float> area)
{
    g.setColour (theme::inset);
    g.fillRoundedRectangle (area, 5.0f);
}

inline void outlinePicture (juce::Graphics& g, juce::Rectangle<float> area)
{
    g.setColour (theme::hair2);
    g.drawRoundedRectangle (area.reduced (0.5f), 5.0f, 1.0f);
}

/** Continues a line, or begins a piece of it. */
inline void lineTo (juce::Path& line, juce::Point<float> point, bool begins)
{
    if (begins)
        line.startNewSubPath (point);
    else
        line.lineTo (point);
}

} // namespace wrenamp
