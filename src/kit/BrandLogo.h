#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** Draws the makers' logo, centred and as large as fits, in shades of the colour. */
void drawBrandLogo (juce::Graphics&, juce::Rectangle<float> area, juce::Colour = juce::Colours::white);

} // namespace mossgate::appkit
