#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Takes the second press of a double click that closes a page, a menu or a question: it would work what lies behind.
    Pages are the focus containers among this component's neighbours. */
class SecondPress final : public juce::Component, private juce::Timer
{
public:
    SecondPress();
    ~SecondPress() override;

    /** Hears of every press in the program. */
    void mouseDown (const juce::MouseEvent&) override;

    bool hitTest (int, int) override { return true; }

private:
    void timerCallback() override;
};

} // namespace wrenamp
