#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** Draws a circuit part: 1 tube, 2 bipolar transistor, 3 field-effect transistor, 4 signal processor, 5 diode,
    6 amplifier chip, 7 transformer, 8 tape. Others are left out. */
void drawPartIcon (juce::Graphics&, juce::Rectangle<float> square, int kind);

} // namespace wrenamp
