#pragma once

#include <juce_graphics/juce_graphics.h>

/** The look that all on/off switches share. */
namespace wrenamp
{

/** The track: dark, and tinted while the switch is on. */
void fillPill (juce::Graphics& g, juce::Rectangle<float> track, juce::Colour tint, bool on);

void drawPillThumb (juce::Graphics& g, juce::Point<float> centre, float diameter, bool on);

/** A whole pill as the small switches have it, with its thumb at a position of 0 (left) to 1 (right). */
void drawPill (juce::Graphics& g, juce::Rectangle<float> track, juce::Colour colour, float position, bool on);

/** Where that thumb's centre is. */
float pillThumbX (juce::Rectangle<float> track, float position);

/** The round lamp of keys and channels. */
void drawLamp (juce::Graphics& g, juce::Rectangle<float> area, bool lit);

} // namespace wrenamp
