#pragma once

#include "kit/GripEditor.h"
#include "kit/KeyControl.h"
#include "panel/block/PoweredEdit.h"
#include "tables/Palette.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>
#include <optional>

namespace wrenamp
{

/** A vertical rail that shows and sets one parameter, drawn as a fader or as a value tag that moves along a line. A
    double click restores the default, and a click on the value opens a field to type in. */
class GuardRail final : public KeyControl<juce::Component>, public juce::SettableTooltipClient
{
public:
    /** Every edit also switches `power` on. With `offAtBottom`, dragging to the bottom end switches it off. */
    GuardRail (juce::RangedAudioParameter& value,
               juce::RangedAudioParameter* power,
               float rangeMin,
               float rangeMax,
               bool offAtBottom);

    /** Draws the rail as a fader with a caption above and the value below. */
    void showAsFader (const juce::String& caption);

    /** Opens the field for typing a value in an area of another component. */
    void openTypingIn (juce::Component& host, juce::Rectangle<int> area);

    /** Returns the y coordinate of the handle for a value. */
    float handleYOf (float plain) const;

    /** Returns the text on the rail: the value, or "OFF". */
    juce::String valueText() const;

    void paint (juce::Graphics&) override;
    void resized() override { refresh(); }
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

    std::function<void (juce::Point<int>)> onMenu;    // with screen coordinates
    std::function<void (const juce::String&)> onText; // with the new text on the rail
    std::function<juce::String (float)> valueToText;
    int decimals = -1; // of a typed value; -1 if the player can't type one
    int railWidth = 30;
    float displayScale = 1.0f; // typed value divided by the parameter's value
    bool logScale = false;

    bool faderStyle = false;
    bool valueBox = false;
    juce::String label;
    juce::Colour faderColour = theme::violet;

    juce::Colour tagColour = theme::lilac;
    float tagFontHeight = 11.0f;

private:
    struct Areas
    {
        juce::Rectangle<int> caption, track, value;
        float lowestY = 0.0f, travel = 0.0f;
    };

    void moveByKeys (int steps) override;
    Areas areas() const;
    bool isPowered() const;
    bool isOff() const { return offAtBottom && ! isPowered(); }
    float plainValue() const;
    float positionOf (float plain) const;
    float valueAt (float position) const;
    float handleY() const;
    bool isOnValue (juce::Point<int>) const;
    void setHover (bool isOver);
    void refresh();
    float clampToRange (float plain) const;
    void writeValue (float plain);
    void openTypingField();
    void paintFader (juce::Graphics&);
    void paintTag (juce::Graphics&);

    juce::RangedAudioParameter& parameter;
    juce::RangedAudioParameter* const power;
    const float rangeMin, rangeMax;
    const bool offAtBottom;

    float grabOffset = 0.0f;
    std::optional<PoweredEdit> drag;
    bool popupClick = false;
    bool hover = false;
    meterrail::GripEditor textField;
    juce::ParameterAttachment valueLink;
    std::optional<juce::ParameterAttachment> powerLink;
};

} // namespace wrenamp

namespace wrenamp::bass
{

/** Sets a rail up for a wet/dry mix in percent. */
void asBassAmount (GuardRail& rail, const juce::String& caption);

} // namespace wrenamp::bass
