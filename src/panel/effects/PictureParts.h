#pragma once

#include "tables/Palette.h"

/** Background and outline of the effects' displays. */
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

} // namespace wrenamp
