#pragma once

#include <juce_graphics/juce_graphics.h>

#include <memory>
#include <vector>

struct _XDisplay;

namespace wrenamp::probe
{

/** Simulates mouse and keyboard on an X11 display, so that events arrive in the same way as from real devices.
    Coordinates are those of the display. */
class InputSimulator
{
public:
    using Key = unsigned long; // an X11 keysym

    enum Button
    {
        left = 1,
        right = 3,
        wheelAway = 4,
        wheelNear = 5
    };

    /** Throws a CommandError when there is no display. */
    InputSimulator();

    void moveTo (juce::Point<int>);
    void moveBy (juce::Point<int>);
    void press (Button, bool down);
    void press (Key, bool down);
    /** Presses and releases a key, with shift if the keyboard layout requires it. */
    void tap (Key);

    /** Returns a screenshot of this area. */
    juce::Image picture (juce::Rectangle<int>);

    static Key keyOf (juce::juce_wchar);
    /** Parses a key combination such as "ctrl+shift+z". */
    static std::vector<Key> keysOf (const juce::String&);

private:
    std::unique_ptr<_XDisplay, int (*) (_XDisplay*)> display;
};

} // namespace wrenamp::probe
