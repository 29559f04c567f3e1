#pragma once

#include <juce_graphics/juce_graphics.h>

/** The pictures that level columns, fader knobs and threshold rails are made of. */
namespace wrenamp
{

/** A vertical fader at a position of 0 (bottom) to 1 (top). */
void drawRailFader (
    juce::Graphics& g, juce::Colour colour, bool mouseDown, juce::Rectangle<float> area, float position);

/** The handle of faders and levers, 12 pixels high. */
void drawHandle (juce::Graphics& g, juce::Rectangle<float> body, juce::Colour colour, bool active);

/** Fills a meter's bar up to the level line. The colours belong to heights: a louder signal uncovers more of them. The
    hot palette runs through green and yellow to red. */
void drawMeterFill (juce::Graphics& g, bool hot, juce::Rectangle<float> bar, float levelY);

/** A framed value across a column, centred on a height. */
void drawValueTag (juce::Graphics& g,
                   const juce::String& text,
                   juce::Colour colour,
                   bool active,
                   juce::Rectangle<float> column,
                   float centreY,
                   float fontHeight);

} // namespace wrenamp
