#pragma once

#include <juce_graphics/juce_graphics.h>

/** The look that all on/off switches share. */
namespace wrenamp
{

/** The track: dark, and tinted while the switch is on. */
void fillPill (juce::Graphics& g, juce::Rectangle<float> track, juce::Colour tint, bool on);

void drawPillThumb (juce::Graphics& g, juce::Point<float> centre, float diameter, bool on);

} // namespace wrenamp
