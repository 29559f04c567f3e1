#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** Tells the window manager to keep a dialog above the window that opened it. Otherwise Alt+Tab can bring that window
    to the front, and Return then answers a hidden dialog. Call before the dialog is shown, because some window managers
    check the owner only then. */
void keepAboveOwner (const juce::TopLevelWindow&);

} // namespace mossgate::appkit
