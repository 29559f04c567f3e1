#pragma once

#include <juce_graphics/juce_graphics.h>

/** Drawing functions for level columns, faders and threshold rails. */
namespace wrenamp
{

/** Draws a vertical fader. Its position is 0 (bottom) to 1 (top). */
void drawRailFader (
    juce::Graphics& g, juce::Colour colour, bool mouseDown, juce::Rectangle<float> area, float position);

/** Draws the handle of faders and levers, which is 12 pixels high. */
void drawHandle (juce::Graphics& g, juce::Rectangle<float> body, juce::Colour colour, bool active);

/** Returns the colours of a meter from the bottom of its bar to the top. `hot` adds green, yellow and red. */
juce::ColourGradient meterGradient (bool hot, juce::Rectangle<float> bar);

/** Fills a meter's bar up to `levelY`. */
void drawMeterFill (juce::Graphics& g, bool hot, juce::Rectangle<float> bar, float levelY);

/** Draws a framed value across a column. */
void drawValueTag (juce::Graphics& g,
                   const juce::String& text,
                   juce::Colour colour,
                   bool active,
                   juce::Rectangle<float> column,
                   float centreY,
                   float fontHeight);

} // namespace wrenamp
