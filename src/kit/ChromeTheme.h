#pragma once

#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit::chrome
{

/** The colours and the typeface of the header. Each widget keeps a copy. */
struct ChromeTheme
{
    /** Returns the typeface at this height, or JUCE's default font if there is none. */
    juce::Font font (float height) const;

    juce::Colour background { 0xff0e1014 };
    juce::Colour line { wrenamp::theme::faintGuide };
    juce::Colour accent { wrenamp::theme::violet };
    juce::Colour warm { wrenamp::theme::orange };
    juce::Colour text { 0xffd8d8d8 }; // while the pointer is over it
    juce::Colour textDim { 0x99ffffff };
    juce::Colour highlight { juce::Colours::white };
    juce::Typeface::Ptr typeface;
    float tracking = 0.0f; // space between letters, as a fraction of the font's height
};

/** Returns the embedded typeface of the header, or nullptr if it can't be read. */
juce::Typeface::Ptr headerTypeface();

/** Draws a line of text in the current colour, vertically centred. A negative tracking counts as 0. */
void drawSpacedText (juce::Graphics& g,
                     const juce::String& text,
                     const juce::Font& font,
                     juce::Justification justification,
                     juce::Rectangle<float> area,
                     float tracking);

} // namespace mossgate::appkit::chrome
