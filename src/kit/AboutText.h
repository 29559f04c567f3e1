#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Text colours, fonts and sizes that the parts of the About panel share.

namespace mossgate::appkit::about
{

inline const juce::Colour grey { 0xff9a9aa4 }, dimGrey { 0xff6f6f79 }, faintGrey { 0xff60606a };
constexpr int rowHeight = 18;

juce::Font plainFont (float height = 13.0f);

int widthOf (const juce::String& text, const juce::Font&);

/** Sets up a label for a line of text and adds it to the parent. */
void addText (juce::Component& parent, juce::Label&, const juce::String& text, juce::Colour, float height = 13.0f);

} // namespace mossgate::appkit::about
