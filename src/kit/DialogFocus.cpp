#include "kit/DialogFocus.h"

#include "kit/DialogSetup.h"
#include "kit/KeyControl.h"

#include <utility>

namespace wrenamp
{
void focusFirstControl (juce::Component& dialog)
{
    dialog.setWantsKeyboardFocus (false);
    dialog.grabKeyboardFocus();
}

void focusFileName (juce::FileChooserDialogBox& dialog)
{
    for (auto* part : dialog.getContentComponent()->getChildren())
    {
        if (auto* const button = dynamic_cast<juce::Button*> (part))
        {
            button->setMouseClickGrabsKeyboardFocus (false); // "New Folder" must not take the focus from the name
            if (button->isRegisteredForShortcut (juce::KeyPress (juce::KeyPress::returnKey)))
                button->clearShortcuts(); // the focused control handles Return
        }
        if (dynamic_cast<juce::FileBrowserComponent*> (part) == nullptr)
            continue;
        // Put the file browser before "Cancel". Some desktops first show the new window as a single pixel, and "Cancel"
        // then lies above the browser.
        part->setExplicitFocusOrder (1);
        for (auto* child : part->getChildren())
        {
            if (auto* const name = dynamic_cast<juce::TextEditor*> (child); name != nullptr && ! name->isReadOnly())
            {
                name->setEscapeAndReturnKeysConsumed (false); // leave Escape to "Cancel"
                name->onReturnKey = [name, answer = name->onReturnKey]
                {
                    const auto isPath = [name]
                    { return name->getText().containsChar (juce::File::getSeparatorChar()); };
                    const auto wasPath = isPath();
                    answer();
                    if (wasPath && ! isPath() && ! name->isEmpty())
                        answer(); // the first call has only opened the folder
                };
                name->setExplicitFocusOrder (1);
                name->selectAll();
                name->setSelectAllWhenFocused (false); // keep the caret when the focus returns
            }
            if (dynamic_cast<juce::ListBox*> (child) != nullptr)
                child->setExplicitFocusOrder (2);
        }
    }
    focusFirstControl (dialog);
}

juce::FileBrowserComponent* setUpFileDialog()
{
    auto* const dialog = dynamic_cast<juce::FileChooserDialogBox*> (juce::Component::getCurrentlyModalComponent());
    if (dialog == nullptr)
        return nullptr;

    setUpDialog (*dialog);
    focusFileName (*dialog);
    for (auto* part : dialog->getContentComponent()->getChildren())
        if (auto* const files = dynamic_cast<juce::FileBrowserComponent*> (part))
            return files;
    return nullptr;
}

DialogFocus::DialogFocus()
{
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

DialogFocus::~DialogFocus()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
}

std::unique_ptr<juce::FocusOutline> DialogFocus::makeFocusOutline()
{
    struct Frame final : juce::FocusOutline::OutlineWindowProperties
    {
        juce::Rectangle<int> getOutlineBounds (juce::Component& part) override { return part.getScreenBounds(); }
        void drawOutline (juce::Graphics& g, int width, int height) override
        {
            paintFocusOutline (g, focusOutlineAround (juce::Rectangle (width, height).toFloat()));
        }
    };
    return std::make_unique<juce::FocusOutline> (std::make_unique<Frame>());
}

void DialogFocus::globalFocusChanged (juce::Component* focused)
{
    const auto clicks = juce::Desktop::getInstance().getMouseButtonClickCounter();
    const auto wasClicked = std::exchange (lastClicks, clicks) != clicks;
    if (focused == nullptr)
        return;

    updateModifierKeys();

    auto* const box = focused->getTopLevelComponent();
    auto* const open = dynamic_cast<juce::TopLevelWindow*> (juce::Component::getCurrentlyModalComponent());
    if (open != nullptr && focused->isCurrentlyBlockedByAnotherModalComponent())
        return open->toFront (true); // the desktop has activated a window behind the dialog

    const auto isNew = box != lastBox;
    lastBox = box;
    if (open != nullptr && open == box && isNew)
    {
        // JUCE has opened some dialogs itself, without setUpDialog().
        mossgate::appkit::keepAboveOwner (*open);
        ignoreHeldKeys (*open);
    }
    const auto isButton = dynamic_cast<juce::Button*> (focused) != nullptr;
    if (isButton)
        ignoreHeldKeys (*focused);

    const auto isQuestion = dynamic_cast<juce::AlertWindow*> (box) != nullptr;
    if (isQuestion && isNew)
        for (auto* part : box->getChildren())
            if (auto* const field = dynamic_cast<juce::TextEditor*> (part); field != nullptr && ! field->isReadOnly())
                return field->grabKeyboardFocus(); // JUCE would focus a button

    const auto isControl = isButton || dynamic_cast<juce::ComboBox*> (focused) != nullptr;
    const auto cameByKey = box->isCurrentlyModal (false) && ! isNew && ! wasClicked;
    focused->setHasFocusOutline (isControl && (isQuestion || cameByKey));
}

} // namespace wrenamp
