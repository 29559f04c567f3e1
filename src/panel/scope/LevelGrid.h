#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** Where a sample lies on a scale of 80 dB, 0 to 1. */
float levelOnGrid (float sample);

/** What is not louder lies on the foot of the scale. */
inline constexpr float footOfGrid = 1e-4f;

/** Lines every 20 dB between a base line and full scale. A negative height puts them below the line. */
void paintLevelGrid (juce::Graphics&, juce::Rectangle<float> area, float baseLine, float height, bool labelled);

} // namespace wrenamp
