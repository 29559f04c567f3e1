#pragma once

#include "kit/ShowingTimer.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace mossgate::appkit
{

struct InputListStyle
{
    InputListStyle();

    juce::Colour background { 0xff111119 };
    juce::Colour titleText { 0xff6f6b86 };
    juce::Colour text { 0xffa6a2bd };
    juce::Colour pickedText { 0xffff8a3d };
    juce::Colour pickedFill { 0xff15151f };
    juce::Colour meterTrack { 0xff050509 };
    juce::Colour meter { 0xff9778ff };
    juce::Colour meterHot { 0xffff8a3d };
    float floorDb = -60.0f; // where the level bars begin
    float hotDb = -3.0f;
    float fontHeight = 13.0f;

    std::function<juce::Font (float height)> font;
    std::function<void (
        juce::Graphics&, const juce::String&, juce::Rectangle<float>, const juce::Font&, juce::Justification)>
        drawText;
    std::function<float (const juce::String&, const juce::Font&)> textWidth;
};

/** The inputs of a sound interface as a grid of cells with live levels, for a menu to hold. */
class InputList final : public juce::Component
{
public:
    /** What the owner knows about an input, counted from 0. Any of them may be missing. */
    struct Callbacks
    {
        std::function<bool (int)> isOn;
        std::function<juce::String (int)> label; // a short tag, empty for none
        std::function<float (int)> level;        // linear peak
        std::function<void (int, juce::ModifierKeys)> onClick;
    };

    InputList (const juce::String& title, int numInputs, InputListStyle, Callbacks);

    /** The cell of an input. */
    juce::Rectangle<int> getCell (int input) const noexcept;

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    void paintCell (juce::Graphics&, int input, const juce::Font&) const;

    juce::String title;
    int count, columns, rowsPerColumn, gridLeft = 0;
    InputListStyle style;
    Callbacks callbacks;
    wrenamp::ShowingTimer timer { *this, 30, [this] { repaint(); } };
};

} // namespace mossgate::appkit
