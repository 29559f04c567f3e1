#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>

namespace wrenamp
{

/** Gives the keyboard focus to the first control of a dialog, and lets Tab move it to the others. Without this, the
    dialog itself keeps the focus and ignores Tab. */
void focusFirstControl (juce::Component& dialog);

/** Gives the keyboard focus to the file name, or to the list of files if the name can't be edited. */
void focusFileName (juce::FileChooserDialogBox&);

/** Call right after a file chooser was launched. Keeps its dialog in place and gives the keyboard focus to the file
    name or the list. Returns the dialog's file browser, or nullptr if JUCE shows no dialog. */
juce::FileBrowserComponent* setUpFileDialog();

/** Manages the keyboard focus of dialogs. Listens to all focus changes, and moves the focus back to an open dialog if a
    window behind it gets it. A dialog that asks for a name starts in its text field. The focused control is outlined
    after Tab was pressed, and always in an alert, where Return presses the focused button. Outside dialogs, controls
    draw their own outline. In all windows, ignoreHeldKeys() is applied to the focused button. */
class DialogFocus final : private juce::FocusChangeListener
{
public:
    DialogFocus();
    ~DialogFocus() override;

    static std::unique_ptr<juce::FocusOutline> makeFocusOutline();

private:
    void globalFocusChanged (juce::Component* focused) override;

    juce::Component::SafePointer<juce::Component> lastBox;
    int lastClicks = 0;
};

} // namespace wrenamp
