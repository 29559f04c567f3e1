#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** What all panels share to write and colour. For the message thread. */
namespace wrenamp
{

/** The interface's embedded typeface, or null when it can't be read. */
juce::Typeface::Ptr uiTypeface();

/** The framework's sans serif. */
juce::Font makePlainFont (float height, int style = juce::Font::plain);

/** Without a typeface the plain font. */
juce::Font makeFont (const juce::Typeface::Ptr& typeface, float height, int plainStyle = juce::Font::plain);

/** Without a typeface the plain font in bold. */
juce::Font makeUiFont (const juce::Typeface::Ptr& typeface, float height);

/** The interface font. */
juce::Font makeUiFont (float height);

/** That of most words in the panels. */
inline constexpr float panelFontHeight = 13.0f;
juce::Font panelFont();

/** Tracking is the space added between two letters, as a fraction of the font's height. */
float trackedTextWidth (const juce::String& text, const juce::Font& font, float tracking);

/** Writes one line in the context's colour. It is neither clipped to the area nor shortened. */
void drawTrackedText (juce::Graphics& g,
                      const juce::String& text,
                      const juce::Font& font,
                      juce::Justification justification,
                      juce::Rectangle<float> area,
                      float tracking);

/** Writes a field's text in its middle and on whole pixels: between them the framework rounds it one way or the other,
    and the blinking caret leaves torn letters behind. */
void centreText (juce::TextEditor& field);

/** Writes a caption in the area's row. Where the next one stands close by, a long one closes up, then narrows, then
    shrinks, and in the end loses its last letters. */
void drawCaption (juce::Graphics& g,
                  const juce::String& text,
                  float fontHeight,
                  juce::Rectangle<float> area,
                  float tracking,
                  juce::Justification justification = juce::Justification::centred);

/** Continues a line, or begins a piece of it. */
void lineTo (juce::Path& line, juce::Point<float> point, bool begins);

/** The small mark of a control that opens a list. */
void drawListMark (juce::Graphics& g, juce::Point<float> centre);

/** The text with its end replaced by an ellipsis where it is wider than allowed. It keeps at least this many
 * characters. */
juce::String
shortenedToFit (juce::String text, const juce::Font& font, float tracking, float width, int fewestCharacters);

/** "#rrggbbaa" */
juce::String hexColour (juce::Colour);

/** The level scale from quiet blue (0) to hot red (1). */
juce::Colour levelGradient (float position);

/** One of the level scale's five steps, 0 to 4. */
juce::Colour levelColour (int level);

} // namespace wrenamp
