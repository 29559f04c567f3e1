#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Prepares the dialog of a file chooser, and gives the keyboard focus to the file name, or to the list of files if the
    name can't be edited. Call right after the chooser was launched. Returns the dialog's file browser, or nullptr if
    JUCE shows no dialog. */
juce::FileBrowserComponent* setUpFileDialog();

} // namespace wrenamp
