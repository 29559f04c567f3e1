#include "kit/FileDialog.h"

#include "kit/DialogFocus.h"
#include "kit/DialogSetup.h"

namespace wrenamp
{
namespace
{

void setUpButton (juce::Button& button)
{
    button.setMouseClickGrabsKeyboardFocus (false); // "New Folder" must not take the focus from the name
    if (button.isRegisteredForShortcut (juce::KeyPress (juce::KeyPress::returnKey)))
        button.clearShortcuts(); // the focused control handles Return
}

void setUpFileName (juce::TextEditor& name)
{
    name.setEscapeAndReturnKeysConsumed (false); // leave Escape to "Cancel"
    name.onReturnKey = [&name, accept = name.onReturnKey]
    {
        const auto isPath = [&name] { return name.getText().containsChar (juce::File::getSeparatorChar()); };
        const auto wasPath = isPath();
        accept();
        if (wasPath && ! isPath() && ! name.isEmpty())
            accept(); // the first call has only opened the folder
    };
    name.selectAll();
    name.setSelectAllWhenFocused (false); // keep the caret when the focus returns
}

void setUpBrowser (juce::FileBrowserComponent& browser)
{
    // Put the file browser before "Cancel". Some desktops first show the new window as a single pixel, and "Cancel"
    // then lies above the browser.
    browser.setExplicitFocusOrder (1);
    for (auto* part : browser.getChildren())
    {
        if (auto* const name = dynamic_cast<juce::TextEditor*> (part); name != nullptr && ! name->isReadOnly())
        {
            name->setExplicitFocusOrder (1);
            setUpFileName (*name);
        }
        if (dynamic_cast<juce::ListBox*> (part) != nullptr)
            part->setExplicitFocusOrder (2);
    }
}

} // namespace

juce::FileBrowserComponent* setUpFileDialog()
{
    auto* const dialog = dynamic_cast<juce::FileChooserDialogBox*> (juce::Component::getCurrentlyModalComponent());
    if (dialog == nullptr)
        return nullptr;

    setUpDialog (*dialog);
    juce::FileBrowserComponent* browser = nullptr;
    for (auto* part : dialog->getContentComponent()->getChildren())
    {
        if (auto* const button = dynamic_cast<juce::Button*> (part))
            setUpButton (*button);
        if (auto* const found = dynamic_cast<juce::FileBrowserComponent*> (part))
            browser = found;
    }
    if (browser != nullptr)
        setUpBrowser (*browser);
    focusFirstControl (*dialog);
    return browser;
}

} // namespace wrenamp
