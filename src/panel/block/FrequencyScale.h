#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

// The logarithmic frequency scale of all pictures, from 20 Hz to 20 kHz

/** Returns the frequency at a fraction of the width, 0 to 1. */
double frequencyAt (double fraction);

/** Returns the x coordinate of a frequency. */
float xOfFrequency (double hz, juce::Rectangle<float> area);

/** Draws the vertical grid lines. */
void paintFrequencyGrid (juce::Graphics&, juce::Rectangle<float> area);

} // namespace wrenamp
