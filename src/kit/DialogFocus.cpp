#include "kit/DialogFocus.h"

#include "kit/DialogBounds.h"
#include "kit/DialogOwner.h"
#include "kit/KeyControl.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

/** Returns JUCE's key code for a key without a character. `lastByte` is that of its X11 keysym. */
int silentKey (int lastByte)
{
    return (juce::KeyPress::F1Key & ~0xff) | lastByte;
}

juce::Button* findButton (juce::Component& part, const juce::KeyPress& key)
{
    if (auto* const button = dynamic_cast<juce::Button*> (&part);
        button != nullptr && button->isRegisteredForShortcut (key))
        return button;
    for (auto* child : part.getChildren())
        if (auto* const found = findButton (*child, key))
            return found;
    return nullptr;
}

/** Returns the modifiers that are held. When a window gets the focus, JUCE updates the state of the keys, but not the
    modifiers. The desktop hides the release of Alt after Alt+Tab, so JUCE would add Alt to every key. */
juce::ModifierKeys heldModifiers()
{
    using Keys = juce::ModifierKeys;
    constexpr std::pair<int, int> names[] = { { 0xe1, Keys::shiftModifier }, { 0xe2, Keys::shiftModifier },
                                              { 0xe3, Keys::ctrlModifier },  { 0xe4, Keys::ctrlModifier },
                                              { 0xe9, Keys::altModifier },   { 0xea, Keys::altModifier } };
    Keys held;
    for (const auto& [name, modifier] : names)
        if (juce::KeyPress::isKeyCurrentlyDown (silentKey (name)))
            held = held.withFlags (modifier);
    return held;
}

/** Lets a key press a button only once while it is held. All dialogs and focused buttons share one instance. */
struct HeldKeyFilter final : juce::KeyListener
{
    void begin() { isAnswerHeld = isAnswerDown(); }

    bool keyPressed (const juce::KeyPress& key, juce::Component* part) override
    {
        // While a dialog opens, a held key may seem to be released and pressed again within a few milliseconds. Ignore
        // such a press. Outside dialogs, two quick presses may have been delayed by a busy program, and both count.
        constexpr juce::uint32 msOfRepeat = 50;
        const auto isBox = part->getTopLevelComponent()->isCurrentlyModal (false);
        const auto isReturn = key.isKeyCode (juce::KeyPress::returnKey);
        auto* const pressed = isReturn || key == juce::KeyPress (juce::KeyPress::spaceKey)
                                  ? dynamic_cast<juce::Button*> (juce::Component::getCurrentlyFocusedComponent())
                                  : nullptr;
        if ((isReturn || pressed != nullptr)
            && (isAnswerHeld || (isBox && juce::Time::getMillisecondCounter() - letGoAt < msOfRepeat)))
        {
            isAnswerHeld = true;
            return true;
        }
        isAnswerHeld = pressed != nullptr;
        if (! isBox)
            return false; // the focused control handles the key
        auto* const button = pressed != nullptr ? pressed : findButton (*part, key);
        if (button != nullptr)
            button->triggerClick();
        return button != nullptr;
    }

    /** Hides key releases from JUCE's buttons, which would react to any of their shortcuts. */
    bool keyStateChanged (bool, juce::Component*) override
    {
        if (isAnswerHeld && ! isAnswerDown())
        {
            isAnswerHeld = false;
            letGoAt = juce::Time::getMillisecondCounter();
        }
        return true;
    }

private:
    static bool isAnswerDown()
    {
        using Key = juce::KeyPress;
        const auto onNumberPad = silentKey (0x8d);
        const auto keys = { Key::returnKey, onNumberPad, Key::spaceKey };
        return std::any_of (keys.begin(), keys.end(), Key::isKeyCurrentlyDown);
    }

    bool isAnswerHeld = false; // since before the dialog opened, or since the key pressed a button
    juce::uint32 letGoAt = 0;
} heldKeyFilter;

} // namespace

void ignoreHeldKeys (juce::Component& box)
{
    heldKeyFilter.begin();
    box.addKeyListener (&heldKeyFilter);
    for (auto* part : box.getChildren())
        part->addKeyListener (&heldKeyFilter);
    if (const auto* const window = dynamic_cast<juce::TopLevelWindow*> (&box))
        mossgate::appkit::keepAboveOwner (*window);
}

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
    ignoreHeldKeys (dialog);
    focusFirstControl (dialog);
}

juce::FileBrowserComponent* setUpFileDialog()
{
    auto* const dialog = dynamic_cast<juce::FileChooserDialogBox*> (juce::Component::getCurrentlyModalComponent());
    if (dialog == nullptr)
        return nullptr;

    mossgate::appkit::keepInPlace (*dialog);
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

    auto& modifiers = juce::ModifierKeys::currentModifiers;
    modifiers = modifiers.withOnlyMouseButtons().withFlags (heldModifiers().getRawFlags());

    auto* const box = focused->getTopLevelComponent();
    auto* const open = dynamic_cast<juce::TopLevelWindow*> (juce::Component::getCurrentlyModalComponent());
    if (open != nullptr && focused->isCurrentlyBlockedByAnotherModalComponent())
        return open->toFront (true); // the desktop has activated a window behind the dialog

    const auto isNew = box != lastBox;
    lastBox = box;
    if (open != nullptr && open == box && isNew)
        ignoreHeldKeys (*open);
    const auto isButton = dynamic_cast<juce::Button*> (focused) != nullptr;
    if (isButton)
    {
        heldKeyFilter.begin();
        focused->addKeyListener (&heldKeyFilter); // otherwise each repeated Return would press the button
    }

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
