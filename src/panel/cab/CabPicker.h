#pragma once

#include "panel/cab/MicGlyphs.h"
#include "panel/cab/SketchGraphics.h"
#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace cabir
{

/** The colours and text functions of the user interface, for the cabinet drawings. */
struct Look
{
    Look();

    /** The instance that all drawings share. Message thread only. */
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
    /** Implements ui::Graphics on top of juce::Graphics. */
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

    /** Copies the colours of Look::shared() to a drawing's look and sets its text measurement functions. */
    static void useHostLook (ui::Look&);
};

} // namespace cabir

namespace wrenamp
{

struct CabWindow
{
    /** Sets the typeface of the user interface for all cabinet drawings. */
    static void useOurLook();
};

} // namespace wrenamp
