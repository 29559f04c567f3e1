#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp::probe
{

/** Describes all visible components, parents before their children, in the coordinates of the window. Begins with the
    content of the window, followed by menus, dialogs and call-outs, which have windows of their own. */
juce::var describeComponents (const juce::Component& window);

} // namespace wrenamp::probe
