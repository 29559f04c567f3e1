#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Makes a button, or all buttons of a dialog, ignore the key repeat of Return and the space bar. Also ignores these
    keys until they are released if they are held at the time of the call: users who type fast may still hold Return
    while a dialog opens. Alt+Tab, which some desktops leave to the program, no longer moves the focus. Call after the
    dialog's buttons were added. */
void ignoreHeldKeys (juce::Component& buttonOrDialog);

/** Updates JUCE's modifier keys when a window gets the focus. The desktop hides the release of Alt after Alt+Tab, so
    JUCE would add Alt to every key. */
void updateModifierKeys();

/** Clears JUCE's modifier keys if none is held. Call regularly while a window is open: after a shortcut such as
    Alt+Tab, the release of Alt may be hidden even though the focus has not changed. */
void clearReleasedModifierKeys();

} // namespace wrenamp
