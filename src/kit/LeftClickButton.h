#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** A button that ignores the right mouse button, which opens menus. */
struct LeftClickButton : juce::Button
{
    using Button::Button;

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (! event.mods.isPopupMenu())
            Button::mouseDown (event);
    }

    /** JUCE would press the button as soon as the pointer moves, whichever mouse button is held. */
    void mouseDrag (const juce::MouseEvent& event) override
    {
        if (isDown())
            Button::mouseDrag (event);
    }
};

} // namespace wrenamp
