#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Lets Return and the space bar press a button, or the buttons of a dialog, only once while they are held. Keys that
    are held already are ignored: someone who types fast may still hold Return, or the last letter of a name, while a
    dialog opens. Call after the dialog's buttons were added. */
void ignoreHeldKeys (juce::Component& buttonOrDialog);

/** Updates JUCE's modifier keys when a window gets the focus. The desktop hides the release of Alt after Alt+Tab, so
    JUCE would add Alt to every key. */
void updateModifierKeys();

} // namespace wrenamp
