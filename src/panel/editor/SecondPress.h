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

    /** Whoever drags or turns the wheel goes on with something new. */
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override { stepAside(); }

    /** While a menu is open, the pointer belongs to what has opened it. */
    bool hitTest (int, int) override { return ! isCurrentlyBlockedByAnotherModalComponent(); }

private:
    void timerCallback() override { stepAside(); }
    void stepAside();
};

} // namespace wrenamp
