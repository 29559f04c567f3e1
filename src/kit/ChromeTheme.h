#pragma once

#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit::chrome
{

/** The look of everything in the header. Each widget keeps a copy. */
struct ChromeTheme
{
    /** The typeface at this height, or the framework's default font when there is none. */
    juce::Font font (float height) const;

    juce::Colour background { 0xff0e1014 };
    juce::Colour line { wrenamp::theme::faintGuide };
    juce::Colour accent { wrenamp::theme::violet };
    juce::Colour warm { wrenamp::theme::orange };
    juce::Colour text { 0xffd8d8d8 }; // under the mouse
    juce::Colour textDim { 0x99ffffff };
    juce::Colour highlight { juce::Colours::white };
    juce::Typeface::Ptr typeface;
    float tracking = 0.0f; // space between letters, as a fraction of the font's height
};

/** The embedded typeface of the header, or null when it can't be read. */
juce::Typeface::Ptr headerTypeface();

/** Writes one line in the context's colour, centred in height; a negative tracking counts as none. */
void drawSpacedText (juce::Graphics& g,
                     const juce::String& text,
                     const juce::Font& font,
                     juce::Justification justification,
                     juce::Rectangle<float> area,
                     float tracking);

} // namespace mossgate::appkit::chrome
