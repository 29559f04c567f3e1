#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** Returns the level of a sample on a scale from 0 (-80 dB) to 1 (full scale). */
float levelOnGrid (float sample);

/** The largest sample for which levelOnGrid() returns 0: -80 dB. */
inline constexpr float gridFloor = 1e-4f;

/** Draws lines every 20 dB between a base line and full scale. With a negative height they lie below the base line. */
void paintLevelGrid (juce::Graphics&, juce::Rectangle<float> area, float baseLine, float height, bool labelled);

} // namespace wrenamp
