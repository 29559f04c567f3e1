#pragma once

#include "kit/ShowingTimer.h"
#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace mossgate::appkit
{

struct InputListStyle
{
    InputListStyle();

    juce::Colour background { wrenamp::theme::panel };
    juce::Colour titleText { wrenamp::theme::txFaint };
    juce::Colour text { wrenamp::theme::txDim };
    juce::Colour pickedText { wrenamp::theme::orange };
    juce::Colour pickedFill { wrenamp::theme::panel2 };
    juce::Colour meterTrack { wrenamp::theme::bezel };
    juce::Colour meter { wrenamp::theme::violet };
    juce::Colour meterHot { wrenamp::theme::orange };
    float floorDb = -60.0f; // lower end of the level meters
    float hotDb = -3.0f;
    float fontHeight = 13.0f;

    std::function<juce::Font (float height)> font;
    std::function<void (
        juce::Graphics&, const juce::String&, juce::Rectangle<float>, const juce::Font&, juce::Justification)>
        drawText;
    std::function<float (const juce::String&, const juce::Font&)> textWidth;
};

/** A grid of an audio interface's inputs, with level meters, to be placed in a menu. */
class InputList final : public juce::Component
{
public:
    /** The owner's functions. Inputs are counted from 0. Any function may be empty. */
    struct Callbacks
    {
        std::function<bool (int)> isOn;
        std::function<juce::String (int)> label; // a short tag, empty for none
        std::function<float (int)> level;        // linear peak
        std::function<void (int, juce::ModifierKeys)> onClick;
    };

    InputList (const juce::String& title, int numInputs, InputListStyle, Callbacks);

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
