#include "kit/BoxKeyboard.h"

#include "kit/BoxPlace.h"
#include "kit/KeyControl.h"

#include <utility>

namespace wrenamp
{

void passKeyboardOn (juce::Component& dialog)
{
    dialog.setWantsKeyboardFocus (false);
    dialog.grabKeyboardFocus();
}

void passKeyboardToFiles (juce::FileChooserDialogBox& dialog)
{
    for (auto* part : dialog.getContentComponent()->getChildren())
    {
        // What has the keyboard answers Return. The shortcut would answer as well once the key is let go, and miss that
        // while a box asks whether to overwrite a file: the next key would then do it, whatever the player has said.
        if (auto* const button = dynamic_cast<juce::Button*> (part);
            button != nullptr && button->isRegisteredForShortcut (juce::KeyPress (juce::KeyPress::returnKey)))
            button->clearShortcuts();
        if (dynamic_cast<juce::FileBrowserComponent*> (part) == nullptr)
            continue;
        // Before "Cancel", which lies above it while a desktop shows the new window as a single pixel.
        part->setExplicitFocusOrder (1);
        for (auto* child : part->getChildren())
        {
            if (auto* const name = dynamic_cast<juce::TextEditor*> (child); name != nullptr && ! name->isReadOnly())
            {
                name->setEscapeAndReturnKeysConsumed (false); // "Cancel" waits for Escape
                name->setExplicitFocusOrder (1);
            }
            if (dynamic_cast<juce::ListBox*> (child) != nullptr)
                child->setExplicitFocusOrder (2);
        }
    }
    passKeyboardOn (dialog);
}

void settleFileDialog()
{
    if (auto* const dialog = dynamic_cast<juce::FileChooserDialogBox*> (juce::Component::getCurrentlyModalComponent()))
    {
        mossgate::appkit::keepInPlace (*dialog);
        passKeyboardToFiles (*dialog);
    }
}

BoxKeyboard::BoxKeyboard()
{
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

BoxKeyboard::~BoxKeyboard()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
}

std::unique_ptr<juce::FocusOutline> BoxKeyboard::makeFrame()
{
    struct Frame final : juce::FocusOutline::OutlineWindowProperties
    {
        juce::Rectangle<int> getOutlineBounds (juce::Component& part) override { return part.getScreenBounds(); }
        void drawOutline (juce::Graphics& g, int width, int height) override
        {
            paintKeyFrame (g, keyFrameAround (juce::Rectangle (width, height).toFloat()));
        }
    };
    return std::make_unique<juce::FocusOutline> (std::make_unique<Frame>());
}

void BoxKeyboard::globalFocusChanged (juce::Component* focused)
{
    const auto clicks = juce::Desktop::getInstance().getMouseButtonClickCounter();
    const auto wasClicked = std::exchange (lastClicks, clicks) != clicks;
    auto* const box = focused == nullptr ? nullptr : focused->getTopLevelComponent();
    const auto isNew = box != lastBox;
    if (isNew) // perhaps by Alt+Tab, whose end the desktop keeps for itself: Alt would stay held
        juce::ModifierKeys::currentModifiers = juce::ModifierKeys::currentModifiers.withOnlyMouseButtons();
    if (focused == nullptr)
        return;

    lastBox = box;
    const auto isControl =
        dynamic_cast<juce::Button*> (focused) != nullptr || dynamic_cast<juce::ComboBox*> (focused) != nullptr;
    const auto isQuestion = dynamic_cast<juce::AlertWindow*> (box) != nullptr; // Return answers it at once
    const auto cameByKey = box->isCurrentlyModal (false) && ! isNew && ! wasClicked;
    if (isQuestion && isNew)
        for (auto* part : box->getChildren())
            if (auto* const field = dynamic_cast<juce::TextEditor*> (part); field != nullptr && ! field->isReadOnly())
                return field->grabKeyboardFocus(); // whoever is asked for a name would have to leave a button first
    focused->setHasFocusOutline (isControl && (isQuestion || cameByKey));
}

} // namespace wrenamp
