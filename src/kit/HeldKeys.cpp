#include "kit/HeldKeys.h"

#include "platform/WindowSystem.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

/** Returns JUCE's key code for a key without a character. `keysymByte` is that of its X11 keysym. */
int specialKeyCode (int keysymByte)
{
    return (juce::KeyPress::F1Key & ~0xff) | keysymByte;
}

bool isReturnOrSpaceDown()
{
    const auto enterOnNumberPad = specialKeyCode (0x8d);
    const auto keys = { juce::KeyPress::returnKey, enterOnNumberPad, juce::KeyPress::spaceKey };
    return std::any_of (keys.begin(), keys.end(), juce::KeyPress::isKeyCurrentlyDown);
}

juce::Button* findButton (juce::Component& part, const juce::KeyPress& shortcut)
{
    if (auto* const button = dynamic_cast<juce::Button*> (&part);
        button != nullptr && button->isRegisteredForShortcut (shortcut))
        return button;
    for (auto* child : part.getChildren())
        if (auto* const found = findButton (*child, shortcut))
            return found;
    return nullptr;
}

/** All dialogs and buttons share one instance. */
struct HeldKeyFilter final : juce::KeyListener
{
    bool keyPressed (const juce::KeyPress& key, juce::Component* part) override
    {
        if (key.isKeyCode (juce::KeyPress::tabKey) && key.getModifiers().isAltDown())
            return true; // JUCE would move the focus

        const auto isReturn = key.isKeyCode (juce::KeyPress::returnKey);
        auto* const focusedButton = isReturn || key == juce::KeyPress (juce::KeyPress::spaceKey)
                                        ? dynamic_cast<juce::Button*> (juce::Component::getCurrentlyFocusedComponent())
                                        : nullptr;
        if (isHeld && (isReturn || focusedButton != nullptr))
            return true;

        isHeld = focusedButton != nullptr;
        if (! part->getTopLevelComponent()->isCurrentlyModal (false))
            return false; // outside dialogs, the focused control handles the key
        auto* const button = focusedButton != nullptr ? focusedButton : findButton (*part, key);
        if (button != nullptr)
            button->triggerClick();
        return button != nullptr;
    }

    /** Hides key releases from JUCE's buttons, which would react to any of their shortcuts. */
    bool keyStateChanged (bool, juce::Component*) override
    {
        isHeld = isHeld && isReturnOrSpaceDown();
        return true;
    }

    bool isHeld = false; // Return or the space bar, since before the dialog opened or since it pressed a button
} heldKeyFilter;

} // namespace

void ignoreHeldKeys (juce::Component& buttonOrDialog)
{
    heldKeyFilter.isHeld = isReturnOrSpaceDown();
    buttonOrDialog.addKeyListener (&heldKeyFilter);
    for (auto* part : buttonOrDialog.getChildren())
        part->addKeyListener (&heldKeyFilter);
}

void updateModifierKeys()
{
    using Modifiers = juce::ModifierKeys;
    constexpr std::pair<int, int> keysyms[] = { { 0xe1, Modifiers::shiftModifier }, { 0xe2, Modifiers::shiftModifier },
                                                { 0xe3, Modifiers::ctrlModifier },  { 0xe4, Modifiers::ctrlModifier },
                                                { 0xe9, Modifiers::altModifier },   { 0xea, Modifiers::altModifier } };
    auto held = Modifiers::currentModifiers.withOnlyMouseButtons();
    for (const auto& [keysym, modifier] : keysyms)
        if (juce::KeyPress::isKeyCurrentlyDown (specialKeyCode (keysym)))
            held = held.withFlags (modifier);
    Modifiers::currentModifiers = held;
}

void clearReleasedModifierKeys()
{
    auto& modifiers = juce::ModifierKeys::currentModifiers;
    if (modifiers.isAnyModifierKeyDown() && ! platform::isAnyModifierActive())
        modifiers = modifiers.withOnlyMouseButtons();
}

} // namespace wrenamp
