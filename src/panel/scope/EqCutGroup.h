#pragma once

#include "kit/ZoneSwitch.h"

namespace wrenamp
{

/** A text that opens a menu. */
class SlopeCombo final : public juce::Component
{
public:
    void setText (const juce::String&);

    std::function<void (juce::Point<int> onScreen)> onPress;

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    juce::String text;
};

/** The name, slope and power switch of the equaliser's high-pass or low-pass. */
class EqCutGroup final : public juce::Component
{
public:
    EqCutGroup (const juce::String& caption, juce::Colour);

    void resized() override;

    ZoneSwitch power;
    SlopeCombo slope;
    juce::Label caption;
};

} // namespace wrenamp
