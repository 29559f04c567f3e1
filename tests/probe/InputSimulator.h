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
        wheelUp = 4,
        wheelDown = 5
    };

    /** Throws a CommandError when the display cannot be opened. */
    InputSimulator();

    void moveTo (juce::Point<int>);
    void moveBy (juce::Point<int>);
    /** Press or release a button or key. */
    void set (Button, bool isDown);
    void set (Key, bool isDown);
    /** Presses and releases a key, together with the shift key if the keyboard layout requires it. */
    void tap (Key);

    /** Returns a screenshot of this area. */
    juce::Image takeScreenshot (juce::Rectangle<int>);

    static Key keyOf (juce::juce_wchar character);
    /** Parses a key combination such as "ctrl+shift+z". */
    static std::vector<Key> keysOf (const juce::String&);

private:
    std::unique_ptr<_XDisplay, int (*) (_XDisplay*)> display;
};

} // namespace wrenamp::probe
