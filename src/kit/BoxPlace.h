#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** The most that desktops keep free of windows for their bars and docks. */
inline constexpr int largestBar = 100;

/** For a box that has its place and is being shown. Some desktops put a new window into the corner of the display
    for a moment, or make it a single pixel, and where the framework looks just then, it stays so. */
void keepInPlace (juce::Component&);

} // namespace mossgate::appkit
