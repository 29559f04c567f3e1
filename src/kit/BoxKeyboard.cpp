#include "kit/BoxKeyboard.h"

#include "kit/BoxOwner.h"
#include "kit/BoxPlace.h"
#include "kit/KeyControl.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

/** From the end of the display's number for a key that types nothing. */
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

/** The framework hears what is held whenever a window gets the keyboard, and leaves the modifiers as they were. After
    Alt+Tab, whose end the desktop keeps for itself, every key would come with Alt. */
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

struct NewKeys final : juce::KeyListener
{
    void begin() { isAnswerHeld = isAnswerDown(); }

    bool keyPressed (const juce::KeyPress& key, juce::Component* part) override
    {
        // While a box comes, a held key seems to be let go for a moment that is too short for a finger. Elsewhere two
        // quick presses may have waited for a busy program, and both count.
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
            return false; // the amplifier's own controls know their keys
        auto* const button = pressed != nullptr ? pressed : findButton (*part, key);
        if (button != nullptr)
            button->triggerClick();
        return button != nullptr;
    }

    /** The framework's buttons would answer here, to any key of theirs that is let go. */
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

    bool isAnswerHeld = false; // since before the box came, or since it has pressed a button
    juce::uint32 letGoAt = 0;
} newKeys;

} // namespace

void answerToNewKeys (juce::Component& box)
{
    newKeys.begin();
    box.addKeyListener (&newKeys);
    for (auto* part : box.getChildren())
        part->addKeyListener (&newKeys);
    if (const auto* const window = dynamic_cast<juce::TopLevelWindow*> (&box))
        mossgate::appkit::keepAboveOwner (*window);
}

void passKeyboardOn (juce::Component& dialog)
{
    dialog.setWantsKeyboardFocus (false);
    dialog.grabKeyboardFocus();
}

void passKeyboardToFiles (juce::FileChooserDialogBox& dialog)
{
    for (auto* part : dialog.getContentComponent()->getChildren())
    {
        if (auto* const button = dynamic_cast<juce::Button*> (part))
        {
            button->setMouseClickGrabsKeyboardFocus (false); // it may ask something, and then the name is typed on
            if (button->isRegisteredForShortcut (juce::KeyPress (juce::KeyPress::returnKey)))
                button->clearShortcuts(); // what has the keyboard answers Return
        }
        if (dynamic_cast<juce::FileBrowserComponent*> (part) == nullptr)
            continue;
        // Before "Cancel", which lies above it while a desktop shows the new window as a single pixel.
        part->setExplicitFocusOrder (1);
        for (auto* child : part->getChildren())
        {
            if (auto* const name = dynamic_cast<juce::TextEditor*> (child); name != nullptr && ! name->isReadOnly())
            {
                name->setEscapeAndReturnKeysConsumed (false); // "Cancel" waits for Escape
                name->onReturnKey = [name, answer = name->onReturnKey]
                {
                    const auto isPath = [name]
                    { return name->getText().containsChar (juce::File::getSeparatorChar()); };
                    const auto wasPath = isPath();
                    answer();
                    if (wasPath && ! isPath() && ! name->isEmpty())
                        answer(); // it has only gone to the folder
                };
                name->setExplicitFocusOrder (1);
                name->selectAll();
                name->setSelectAllWhenFocused (false); // whoever comes back types on
            }
            if (dynamic_cast<juce::ListBox*> (child) != nullptr)
                child->setExplicitFocusOrder (2);
        }
    }
    answerToNewKeys (dialog);
    passKeyboardOn (dialog);
}

juce::FileBrowserComponent* settleFileDialog()
{
    auto* const dialog = dynamic_cast<juce::FileChooserDialogBox*> (juce::Component::getCurrentlyModalComponent());
    if (dialog == nullptr)
        return nullptr;

    mossgate::appkit::keepInPlace (*dialog);
    passKeyboardToFiles (*dialog);
    for (auto* part : dialog->getContentComponent()->getChildren())
        if (auto* const files = dynamic_cast<juce::FileBrowserComponent*> (part))
            return files;
    return nullptr;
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
    if (focused == nullptr)
        return;

    auto& modifiers = juce::ModifierKeys::currentModifiers;
    modifiers = modifiers.withOnlyMouseButtons().withFlags (heldModifiers().getRawFlags());

    auto* const box = focused->getTopLevelComponent();
    auto* const open = dynamic_cast<juce::TopLevelWindow*> (juce::Component::getCurrentlyModalComponent());
    if (open != nullptr && focused->isCurrentlyBlockedByAnotherModalComponent())
        return open->toFront (true); // the desktop has chosen a window that waits for this one

    const auto isNew = box != lastBox;
    lastBox = box;
    if (open != nullptr && open == box && isNew)
        answerToNewKeys (*open);
    const auto isButton = dynamic_cast<juce::Button*> (focused) != nullptr;
    if (isButton)
    {
        newKeys.begin();
        focused->addKeyListener (&newKeys); // it would take every repeated Return for itself
    }

    const auto isQuestion = dynamic_cast<juce::AlertWindow*> (box) != nullptr; // Return answers it at once
    if (isQuestion && isNew)
        for (auto* part : box->getChildren())
            if (auto* const field = dynamic_cast<juce::TextEditor*> (part); field != nullptr && ! field->isReadOnly())
                return field->grabKeyboardFocus(); // whoever is asked for a name would have to leave a button first

    const auto isControl = isButton || dynamic_cast<juce::ComboBox*> (focused) != nullptr;
    const auto cameByKey = box->isCurrentlyModal (false) && ! isNew && ! wasClicked;
    focused->setHasFocusOutline (isControl && (isQuestion || cameByKey));
}

} // namespace wrenamp
