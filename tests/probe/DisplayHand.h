#pragma once

#include <juce_graphics/juce_graphics.h>

#include <memory>
#include <vector>

struct _XDisplay;

namespace wrenamp::probe
{

/** A hand at the X11 display: its pointer and keys arrive as a player's would. Places are the display's. */
class DisplayHand
{
public:
    using Key = unsigned long; // as X11 numbers them

    enum Button
    {
        left = 1,
        right = 3,
        wheelAway = 4,
        wheelNear = 5
    };

    /** Refuses without a display. */
    DisplayHand();

    void moveTo (juce::Point<int>);
    void moveBy (juce::Point<int>);
    void press (Button, bool down);
    void press (Key, bool down);
    /** Presses and lets go, with shift where the keyboard wants it. */
    void tap (Key);

    /** What the display shows there. */
    juce::Image picture (juce::Rectangle<int>);

    static Key keyOf (juce::juce_wchar);
    /** From "ctrl+shift+z", in that order. */
    static std::vector<Key> keysOf (const juce::String&);

private:
    std::unique_ptr<_XDisplay, int (*) (_XDisplay*)> display;
};

} // namespace wrenamp::probe
