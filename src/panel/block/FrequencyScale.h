#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

// Pictures of frequencies reach from 20 Hz to 20 kHz, an octave being as wide everywhere.

/** The frequency at a share of the width, 0 to 1. */
double frequencyAt (double share);

/** Where a frequency lies. */
float placeOf (double hz, juce::Rectangle<float> area);

/** Upright lines from 20 Hz to 20 kHz. */
void paintFrequencyGrid (juce::Graphics&, juce::Rectangle<float> area);

} // namespace wrenamp
