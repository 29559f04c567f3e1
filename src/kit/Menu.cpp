#include "kit/Menu.h"

#include "kit/Drawing.h"
#include "kit/OnFirst.h"
#include "kit/Tell.h"
#include "kit/WhileAlive.h"

namespace wrenamp
{
namespace
{

/** Shortens a long name in the middle, because similar names often differ only at the end. */
juce::String shortenedInMiddle (const juce::String& text, const juce::Font& font, float width)
{
    const auto whole = trackedTextWidth (text, font, 0.0f);
    if (whole <= width)
        return text;

    auto shortened = text;
    for (auto kept = static_cast<int> (static_cast<float> (text.length()) * width / whole);
         kept > 1 && trackedTextWidth (shortened, font, 0.0f) > width;
         --kept)
        shortened = text.substring (0, kept - kept / 2).trimEnd() + juce::String::charToString (0x2026)
                    + text.getLastCharacters (kept / 2).trimStart();
    return shortened;
}

/** Sends the mouseExit() calls that JUCE omits while a menu is open. */
void sendMissedMouseExits (juce::Component* component)
{
    const auto pointer = juce::Desktop::getInstance().getMainMouseSource();
    const auto* const underMouse = pointer.getComponentUnderMouse();
    const auto now = juce::Time::getCurrentTime();
    for (; component != nullptr && component != underMouse && ! component->isParentOf (underMouse);
         component = component->getParentComponent())
    {
        const auto position = component->getLocalPoint (nullptr, pointer.getScreenPosition());
        component->mouseExit ({ pointer,
                                position,
                                juce::ModifierKeys::getCurrentModifiers(),
                                juce::MouseInputSource::defaultPressure,
                                juce::MouseInputSource::defaultOrientation,
                                juce::MouseInputSource::defaultRotation,
                                juce::MouseInputSource::defaultTiltX,
                                juce::MouseInputSource::defaultTiltY,
                                component,
                                component,
                                now,
                                position,
                                now,
                                0,
                                false });
        component->repaint();
    }
}

/** Returns a callback that runs the action of the chosen item if the menu's origin still exists. */
std::function<void (int)> actionCallback (std::vector<std::function<void()>> actions, juce::Component& origin)
{
    return whileAlive (origin,
                       [actions = std::move (actions)] (int result)
                       {
                           if (juce::isPositiveAndBelow (result - 1, static_cast<int> (actions.size())))
                               tell (actions[static_cast<std::size_t> (result) - 1]);
                       });
}

} // namespace

void showPopupMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> callback)
{
    const juce::Component::SafePointer underMouse (
        juce::Desktop::getInstance().getMainMouseSource().getComponentUnderMouse());
    callback = [underMouse, chosen = std::move (callback)] (int result)
    {
        sendMissedMouseExits (underMouse);
        tell (chosen, result);
    };

    if (const auto& hook = popupMenuHook())
        return hook (menu, options, std::move (callback));

    // Limit the width of the items, so that a submenu fits beside its menu on a small display and does not cover it.
    const auto font = makeUiFont (14.0f);
    for (juce::PopupMenu::MenuItemIterator item (menu, true); item.next();)
        if (item.getItem().itemID != hintItem)
            item.getItem().text = shortenedInMiddle (item.getItem().text, font, 360.0f);

    // Call back later: a menu that closes returns the keyboard focus to its window. A dialog that the callback has
    // opened would lose it.
    auto callLater = [callback = std::move (callback)] (int result)
    { juce::MessageManager::callAsync ([callback, result] { tell (callback, result); }); };

    // Use a single column: JUCE scrolls several columns together, and the visible items would not be consecutive.
    menu.showMenuAsync (options.withMaximumNumColumns (1), std::move (callLater));
}

PopupMenuHook& popupMenuHook()
{
    static PopupMenuHook hook;
    return hook;
}

void showMenu (Menu menu, juce::Component& origin, std::optional<juce::Point<int>> screenPosition)
{
    auto options = juce::PopupMenu::Options().withTargetComponent (origin);
    if (screenPosition)
        options = options.withTargetScreenArea ({ screenPosition->x, screenPosition->y, 1, 1 });
    onfirst::show (menu.menu, &origin, options, actionCallback (std::move (menu.actions), origin));
}

void showPlainMenu (Menu menu, juce::Component& origin, juce::Rectangle<int> screenArea)
{
    showPopupMenu (std::move (menu.menu),
                   juce::PopupMenu::Options().withTargetComponent (origin).withTargetScreenArea (screenArea),
                   actionCallback (std::move (menu.actions), origin));
}

} // namespace wrenamp
