#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Gives the keyboard focus to the first control of a dialog, and lets Tab move it to the others. Without this, the
    dialog itself keeps the focus and ignores Tab. */
void focusFirstControl (juce::Component& dialog);

/** Manages the keyboard focus of dialogs. Listens to all focus changes, and moves the focus back to an open dialog if a
    window behind it gets it. A dialog that asks for a name starts in its text field. The focused control is outlined
    after Tab was pressed, and always in an alert, where Return presses the focused button. Outside dialogs, controls
    draw their own outline. In all windows, ignoreHeldKeys() is applied to the focused button. */
class DialogFocus final : private juce::FocusChangeListener
{
public:
    DialogFocus();
    ~DialogFocus() override;

private:
    void globalFocusChanged (juce::Component* focused) override;

    juce::Component::SafePointer<juce::Component> lastWindow;
    int lastClicks = 0;
};

} // namespace wrenamp
