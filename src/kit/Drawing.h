#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>

/** Fonts, text and colours for all panels. Message thread only. */
namespace wrenamp
{

/** Returns the embedded typeface of the interface, or nullptr if it can't be read. */
juce::Typeface::Ptr uiTypeface();

/** Returns JUCE's sans-serif font. */
juce::Font makePlainFont (float height, int style = juce::Font::plain);

/** Returns a font of the typeface, or the plain font in `plainStyle` if it is nullptr. */
juce::Font makeFont (const juce::Typeface::Ptr& typeface, float height, int plainStyle = juce::Font::plain);

/** Returns a font of the typeface, or the plain font in bold if it is nullptr. */
juce::Font makeUiFont (const juce::Typeface::Ptr& typeface, float height);

/** Returns the interface font. */
juce::Font makeUiFont (float height);

/** The height of most text in the panels. */
inline constexpr float panelFontHeight = 13.0f;
juce::Font panelFont();

/** Tracking is the space added between two letters, as a fraction of the font's height. */
float trackedTextWidth (const juce::String& text, const juce::Font& font, float tracking);

/** Draws a line of text in the current colour. It is neither clipped to the area nor shortened. */
void drawTrackedText (juce::Graphics& g,
                      const juce::String& text,
                      const juce::Font& font,
                      juce::Justification justification,
                      juce::Rectangle<float> area,
                      float tracking);

/** Centres the text of a field vertically, at a whole pixel. Between two pixels, JUCE would draw the letters at another
    height when it repaints only a part of the field, such as the blinking caret. */
void centreText (juce::TextEditor& field);

/** Draws a caption on one line. If it is too long for the area, first its tracking is removed, then the letters are
    made narrower, then smaller, and finally the text is shortened. */
void drawCaption (juce::Graphics& g,
                  const juce::String& text,
                  float fontHeight,
                  juce::Rectangle<float> area,
                  float tracking,
                  juce::Justification justification = juce::Justification::centred);

/** Adds a point to a line, or starts a new sub-path there. */
void lineTo (juce::Path& line, juce::Point<float> point, bool begins);

/** The strokes of a glowing curve, from the widest to the narrowest. */
struct GlowStroke
{
    float width, alpha;
};
inline constexpr std::array<GlowStroke, 3> glowStrokes { { { 5.0f, 0.12f }, { 2.5f, 0.22f }, { 1.5f, 1.0f } } };
void strokeGlowing (juce::Graphics& g, const juce::Path& curve, juce::Colour colour);

/** Draws the small arrow of a control that opens a menu. */
void drawMenuArrow (juce::Graphics& g, juce::Point<float> centre);

/** Returns the text, with its end replaced by an ellipsis if it is too wide. At least `fewestCharacters` are kept. */
juce::String
shortenedToFit (juce::String text, const juce::Font& font, float tracking, float width, int fewestCharacters);

/** Returns "#rrggbbaa". */
juce::String hexColour (juce::Colour);

/** Returns a colour of the level scale, from blue (0) to red (1). */
juce::Colour levelGradient (float position);

/** Returns one of five colours of the level scale. The levels are 0 to 4. */
juce::Colour levelColour (int level);

} // namespace wrenamp
