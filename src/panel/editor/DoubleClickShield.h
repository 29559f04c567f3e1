#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Blocks the second press of a double click when the first one has closed a page, a menu or a dialog. That press would
    otherwise hit a control behind it. Pages are the siblings of this component that are focus containers. */
class DoubleClickShield final : public juce::Component, private juce::Timer
{
public:
    DoubleClickShield();
    ~DoubleClickShield() override;

    /** Global listener: called for every mouse press in the program. */
    void mouseDown (const juce::MouseEvent&) override;

    /** A drag or the mouse wheel starts a new gesture, so the next press is no longer blocked. */
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override { stopBlocking(); }

    /** Lets the mouse through while a menu is open, so that the control that opened it stays highlighted. */
    bool hitTest (int, int) override { return ! isCurrentlyBlockedByAnotherModalComponent(); }

private:
    void timerCallback() override { stopBlocking(); }
    void stopBlocking();
};

} // namespace wrenamp
