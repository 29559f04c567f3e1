#pragma once

#include "panel/cab/MicGlyphs.h"
#include "panel/cab/SketchGraphics.h"
#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace cabir
{

/** What the host lends to drawings of cabinets: its colours, and its way with text. */
struct Look
{
    Look();

    /** The one that all drawings use. For the message thread. */
    static Look& shared();

    juce::Colour accent = wrenamp::theme::orange;
    juce::Colour violet = wrenamp::theme::violet;
    juce::Colour lilac = wrenamp::theme::lilac;
    juce::Colour panel = wrenamp::theme::panel;
    juce::Colour raised = wrenamp::theme::panel2;
    juce::Colour well = wrenamp::theme::bezel;
    juce::Colour faint = wrenamp::theme::hair;
    juce::Colour outline = wrenamp::theme::hair2;
    juce::Colour text = wrenamp::theme::tx;
    juce::Colour textDim = wrenamp::theme::txDim;
    juce::Colour textMuted = wrenamp::theme::txFaint;

    std::function<juce::Font (float height)> font;
    std::function<void (juce::Graphics&,
                        const juce::String&,
                        juce::Rectangle<float> area,
                        const juce::Font&,
                        float tracking,
                        juce::Justification)>
        drawText;
    std::function<float (const juce::String&, const juce::Font&, float tracking)> textWidth;
};

struct CabPicker
{
    /** Draws on the framework's graphics. */
    class Drawn final : public ui::Graphics
    {
    public:
        explicit Drawn (juce::Graphics& context) : g (context) {}

        void setColour (ui::Colour) override;
        void setGradient (const ui::Gradient&) override;
        void fillRect (ui::Area) override;
        void fillRoundedRect (ui::Area, float corner) override;
        void strokeRoundedRect (ui::Area, float corner, float thickness) override;
        void drawLine (float x1, float y1, float x2, float y2, float thickness) override;
        void fillEllipse (ui::Area) override;
        void strokeEllipse (ui::Area, float thickness) override;
        void strokePath (const std::vector<ui::PathSegment>&, ui::Stroke) override;
        void clip (int x, int y, int width, int height) override;
        void save() override;
        void restore() override;
        void drawText (const ui::String&, ui::Area, float fontHeight, int justification, float tracking) override;
        void drawSvg (const ui::String& name, ui::Colour, ui::Area, float rotation, ui::Point pivot) override;

    private:
        juce::Graphics& g;
        juce::SharedResourcePointer<MicGlyphs> glyphs;
    };

    /** Gives a drawing the host's colours and text measures as they are now. */
    static void useHostLook (ui::Look&);
};

} // namespace cabir

namespace wrenamp
{

struct CabWindow
{
    /** Cabinets are drawn with the interface's own typeface from now on. */
    static void useOurLook();
};

} // namespace wrenamp
