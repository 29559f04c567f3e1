#pragma once

#include "tables/Palette.h"

/** What the pictures of the effects share. */
namespace wrenamp
{

inline const juce::Colour pictureGround { 0xff101016 };

inline void fillPicture (juce::Graphics& g, juce::Rectangle<float> area)
{
    g.setColour (pictureGround);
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

/** The small arrow that says that there is a list. Its tip points down. */
inline void strokeChevron (juce::Graphics& g, juce::Point<float> tip)
{
    juce::Path chevron;
    chevron.startNewSubPath (tip.translated (-3.0f, -3.0f));
    chevron.lineTo (tip);
    chevron.lineTo (tip.translated (3.0f, -3.0f));
    g.strokePath (chevron, juce::PathStrokeType (1.2f));
}

} // namespace wrenamp
