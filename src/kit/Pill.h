#pragma once

#include <juce_graphics/juce_graphics.h>

/** Drawing functions for on/off switches. */
namespace wrenamp
{

/** Draws the track, which is dark, and tinted while the switch is on. */
void fillPill (juce::Graphics& g, juce::Rectangle<float> track, juce::Colour tint, bool on);

void drawPillThumb (juce::Graphics& g, juce::Point<float> centre, float diameter, bool on);

/** Draws a small switch. The thumb's position is 0 (left) to 1 (right). */
void drawPill (juce::Graphics& g, juce::Rectangle<float> track, juce::Colour colour, float position, bool on);

/** Returns the x coordinate of the thumb's centre in drawPill(). */
float pillThumbX (juce::Rectangle<float> track, float position);

/** Draws the round lamp of buttons and channels. */
void drawLamp (juce::Graphics& g, juce::Rectangle<float> area, bool lit);

} // namespace wrenamp
