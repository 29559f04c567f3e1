#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** Draws the makers' logo, centred and as large as fits. Its three greys take the colour, the darker ones darker. */
void drawBrandLogo (juce::Graphics&, juce::Rectangle<float> area, juce::Colour = juce::Colours::white);

} // namespace mossgate::appkit
