#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>

namespace wrenamp
{

/** Leads the keyboard through the parts of a dialog, which would keep it for itself and do nothing with Tab. */
void passKeyboardOn (juce::Component& dialog);

/** To the name, or to the list where several files can be chosen and no name can be typed. */
void passKeyboardToFiles (juce::FileChooserDialogBox&);

/** Right after a file chooser was launched: its dialog keeps its place and has the keyboard where it is needed. Gives
    the part that shows the files. */
juce::FileBrowserComponent* settleFileDialog();

/** A box that has its buttons is answered by keys that are pressed from now on. Whoever types fast still holds some as
   it comes: Return, or the last letter of a name. */
void answerToNewKeys (juce::Component& box);

/** Looks after the keyboard whenever another part gets it. An open dialog gets it back from the windows that wait for
    it, and a question for a name has it in the field. The part of a dialog that Tab has reached is framed, and in a
    question the answer that Return gives; the amplifier's window marks its own controls. Everywhere a held key presses
    a button once. */
class BoxKeyboard final : private juce::FocusChangeListener
{
public:
    BoxKeyboard();
    ~BoxKeyboard() override;

    static std::unique_ptr<juce::FocusOutline> makeFrame();

private:
    void globalFocusChanged (juce::Component* focused) override;

    juce::Component::SafePointer<juce::Component> lastBox;
    int lastClicks = 0;
};

} // namespace wrenamp
