#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** For a box that has its place and is about to be shown. Some desktops put a new window into the corner of the display
    for a moment, and where the framework looks just then, it stays there. */
void keepOutOfCorner (juce::AlertWindow&);

} // namespace mossgate::appkit
