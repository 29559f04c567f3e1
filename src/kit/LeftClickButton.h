#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** A button for the left mouse button alone: the right one asks for a menu. */
struct LeftClickButton : juce::Button
{
    using Button::Button;

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (! event.mods.isPopupMenu())
            Button::mouseDown (event);
    }

    /** The framework would press it as soon as the mouse moves. */
    void mouseDrag (const juce::MouseEvent& event) override
    {
        if (isDown())
            Button::mouseDrag (event);
    }
};

} // namespace wrenamp
