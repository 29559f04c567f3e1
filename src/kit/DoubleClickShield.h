#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Blocks the second press of a double click if a window or page has opened or closed under the pointer since the first
    press. That press would otherwise hit a control that the player has not seen yet. From each press until the
    pointer moves away, the shield is the frontmost part of the window at the pressed position. */
class DoubleClickShield final : public juce::Component, private juce::Timer
{
public:
    DoubleClickShield();
    ~DoubleClickShield() override;

    /** Call before a menu is shown. JUCE highlights the item under the pointer before listeners are called for
        the press that has opened the menu, and the next press would choose this item. */
    void protectMenu (juce::Component& menu);

    /** Returns true, which blocks clicks, only while the page under the shield is not the pressed one. */
    bool hitTest (int, int) override;

    // Global listener: these functions are called for the mouse events of all components.
    void mouseDown (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent& event) override { mouseMove (event); }
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override { stopBlocking(); }

private:
    void timerCallback() override { stopBlocking(); }
    void startBlocking (juce::Point<int> screenPosition);
    void stopBlocking();
    void moveTo (juce::Component& window);

    juce::Rectangle<int> pressedArea;         // on the screen
    SafePointer<juce::Component> pressedPage; // or window
};

} // namespace wrenamp
