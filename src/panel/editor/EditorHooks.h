#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpEditor;

/** What the program adds to its window, and tools leave out. */
struct EditorHooks
{
    std::function<void (juce::PopupMenu&)> addInputs; // the sound device's inputs, to the menu of the input column
    std::function<void (AmpEditor&)> opened;          // the window's content is complete
};

} // namespace wrenamp
