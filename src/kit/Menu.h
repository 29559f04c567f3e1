#pragma once

#include "kit/Tell.h"
#include "kit/WhileAlive.h"
#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** The identifier of an item that is a sentence and no name. It is shown whole, however long it is. */
inline constexpr int hintItem = 0x7f000001;

/** The callback gets the chosen item, or 0 when the menu was dismissed. It is called once the menu has gone. */
void showPopupMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> callback);

/** When set, menus go here and not to the screen. */
using PopupMenuHook =
    std::function<void (const juce::PopupMenu&, const juce::PopupMenu::Options&, std::function<void (int)> callback)>;
PopupMenuHook& popupMenuHook();

/** A menu whose items know what they do. The items of submenus keep their actions here as well: an item's result is its
    action's place in the list, counted from 1. */
struct Menu
{
    juce::PopupMenu menu;
    std::vector<std::function<void()>> actions;

    void add (const juce::String& text,
              bool ticked,
              std::function<void()> action,
              juce::Colour colour = theme::tx,
              bool enabled = true)
    {
        addTo (menu, text, ticked, std::move (action), colour, enabled);
    }

    /** Into a submenu that is still being built. */
    void addTo (juce::PopupMenu& submenu,
                const juce::String& text,
                bool ticked,
                std::function<void()> action,
                juce::Colour colour = theme::tx,
                bool enabled = true)
    {
        actions.push_back (std::move (action));
        submenu.addColouredItem (static_cast<int> (actions.size()), text, colour, enabled, ticked);
    }
};

/** What to do with the menu's answer: runs the chosen item while its owner lives. Takes the actions out of the menu. */
template <typename Owner>
std::function<void (int)> chosenItemOf (Menu& menu, Owner& owner)
{
    return whileAlive (owner,
                       [actions = std::move (menu.actions)] (int result)
                       {
                           if (juce::isPositiveAndBelow (result - 1, static_cast<int> (actions.size())))
                               tell (actions[static_cast<std::size_t> (result) - 1]);
                       });
}

/** Shows the menu at its origin, or at a place on the screen, with "ON" first when the origin's block can be switched.
    Nothing happens once the origin is gone. */
void showMenu (Menu menu, juce::Component& origin, std::optional<juce::Point<int>> screenPosition = {});

} // namespace wrenamp
