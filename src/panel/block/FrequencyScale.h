#pragma once

#include "tables/Palette.h"

namespace wrenamp
{

// The logarithmic frequency scale of all pictures, from 20 Hz to 20 kHz

/** Returns the frequency at a fraction of the width, 0 to 1. */
double frequencyAt (double fraction);

/** Returns the x coordinate of a frequency. */
float xOfFrequency (double hz, juce::Rectangle<float> area);

// Grid lines at 1, 2 and 5 times a power of ten, and at the other multiples
inline const juce::Colour mainGridLine = theme::violet.withAlpha (0.2f);
inline const juce::Colour otherGridLine = theme::violet.withAlpha (0.07f);

/** Draws the vertical grid lines. */
void paintFrequencyGrid (juce::Graphics&, juce::Rectangle<float> area);

} // namespace wrenamp
