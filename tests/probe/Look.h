#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp::probe
{

/** Every component that can be seen, parents first, in the window's coordinates: the window's content, then the menus,
    boxes and call-outs that have windows of their own, each as a tree. */
juce::var lookAt (const juce::Component& window);

} // namespace wrenamp::probe
