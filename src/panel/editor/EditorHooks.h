#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpEditor;

/** Callbacks that connect the editor to the stand-alone program. Tools leave them empty. */
struct EditorHooks
{
    std::function<void (juce::PopupMenu&)> addInputs; // adds the sound device's inputs to the input column's menu
    std::function<void (AmpEditor&)> opened;          // called at the end of the editor's constructor
};

} // namespace wrenamp
