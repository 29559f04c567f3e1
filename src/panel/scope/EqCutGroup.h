#pragma once

#include "kit/ZoneSwitch.h"

namespace wrenamp
{

/** A text that opens a menu. */
class SlopeCombo final : public juce::Component
{
public:
    /** Takes over the text when it is another one. */
    void setText (const juce::String&);

    std::function<void (juce::Point<int> onScreen)> onPress;

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    juce::String text;
};

/** One of the equaliser's cuts: its name, how steep it is, and its switch. */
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
