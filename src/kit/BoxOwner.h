#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** Tells the desktop that a dialog or question belongs to the window that it comes from. Otherwise Alt+Tab can bring
    that window before it, and Return answers a question that nobody sees. Some desktops look only once, as the box is
    shown. */
void keepAboveOwner (const juce::TopLevelWindow&);

} // namespace mossgate::appkit
