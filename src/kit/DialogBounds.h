#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** The largest width or height that desktops reserve for their panels and docks, in pixels. */
inline constexpr int largestDesktopPanel = 100;

/** Keeps the present bounds of a dialog that is being shown. Some desktops first put a new window into the corner of
    the display, or make it a single pixel, and JUCE may keep these bounds. */
void keepInPlace (juce::Component&);

} // namespace mossgate::appkit
