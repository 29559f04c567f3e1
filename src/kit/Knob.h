#pragma once

#include "kit/KeyControl.h"
#include "kit/ValueLabel.h"

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** The rotary control of every block: a caption, an arc with optional detents, and the value inside the knob or in a
    row below it, where it can be typed. It can also be drawn as a vertical fader. */
class Knob final : public KeyControl<juce::Slider>
{
public:
    // Lengths of the dial as fractions of its diameter. pointerStart and pointerEnd are fractions of the body radius.
    static constexpr float firstAngle = juce::MathConstants<float>::pi * 1.25f;
    static constexpr float lastAngle = juce::MathConstants<float>::pi * 2.75f;
    static constexpr float arcRadius = 0.42f, arcWidth = 0.055f;
    static constexpr int levelArcSegments = 72;
    static constexpr float tickDistance = 0.045f, tickLength = 0.05f, tickWidth = 0.018f; // distance from the arc
    static constexpr float litTickAlpha = 0.75f;
    static constexpr float bodyRadius = 0.33f;
    static constexpr float pointerStart = 0.55f, pointerEnd = 0.94f, pointerWidth = 0.035f;
    static constexpr float pointerBrightness = 0.3f;
    static constexpr float valueFontHeight = 0.19f, valueTracking = 0.01f;
    static constexpr float defaultLabelTracking = 0.15f;

    Knob (const juce::String& label, juce::Colour colour, int steps);

    /** Selects the compact layout, with the value in a row of its own. */
    void showValueRow();
    void setRailStyle();

    /** Sets the start and end of the arc, in radians clockwise from the top. */
    void setArc (float from, float to);
    void setLabel (const juce::String& newLabel);
    /** Sets the positions at which the value can stop, in ascending order. 0 is the minimum and 1 the maximum. */
    void setDetents (std::vector<double> newDetents);

    const juce::String& getLabel() const noexcept { return label; }
    juce::Colour getColour() const noexcept { return colour; }
    int getSteps() const noexcept { return static_cast<int> (detents.size()); }

    void setTooltip (const juce::String& text) override;
    void paint (juce::Graphics&) override;
    void resized() override;
    double snapValue (double attemptedValue, DragMode) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    juce::String getTextFromValue (double value) override { return textForValue (value); }

    std::function<juce::String (double)> textForValue;
    std::function<double (const juce::String&)> valueForText;
    bool valueInside = true; // draw the value inside the knob, even if it has a value row
    bool stepped = false;    // the value snaps to the detents, and the nearest one is shown
    bool levelArc = false;   // the arc has the colours of the level scale
    int valueRowInset = 0;   // pixels by which the knob extends into the value row
    float labelFontHeight = 8.0f;
    float labelTracking = defaultLabelTracking;
    int labelHeight = 11;

private:
    void moveByKeys (int count) override;
    void setValueAsGesture (double newValue);
    bool snapsToDetents() const { return stepped && detents.size() > 1; }
    double valueAt (double position) const { return getMinimum() + position * (getMaximum() - getMinimum()); }
    std::size_t nearestDetent (double value) const;
    /** Returns the value `count` detents away from the current one. */
    double valueAfterSteps (int count) const;
    double shownValue() const { return snapsToDetents() ? valueAt (detents[nearestDetent (getValue())]) : getValue(); }
    juce::Rectangle<int> controlArea() const;
    juce::Rectangle<float> railArea() const;
    void paintTicks (juce::Graphics&, juce::Point<float> centre, float diameter, float angle) const;
    void paintLevelArc (juce::Graphics&, juce::Point<float> centre, float diameter, float position) const;
    void paintDial (juce::Graphics&);

    juce::String label;
    const juce::Colour colour;
    std::vector<double> detents;
    float startAngle = firstAngle;
    float endAngle = lastAngle;
    float wheelTravel = 0.0f; // of a smooth wheel since the last detent
    juce::Time lastWheelTime;
    bool railStyle = false;
    bool valueRow = false;
    ValueLabel valueField { [this] { return textForValue (shownValue()); }, colour };
    std::optional<ScopedDragNotification> shortGesture; // a member, because the new value may delete the knob
};

} // namespace wrenamp
