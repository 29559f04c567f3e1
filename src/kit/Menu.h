#pragma once

#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** The identifier of items that contain a sentence instead of a name. Their text is never shortened. */
inline constexpr int hintItem = 0x7f000001;

/** The callback gets the chosen item, or 0 when the menu was dismissed. It is called after the menu has closed. */
void showPopupMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options, std::function<void (int)> callback);

/** Tests set this function to receive the menus instead of showing them. */
using PopupMenuHook =
    std::function<void (const juce::PopupMenu&, const juce::PopupMenu::Options&, std::function<void (int)> callback)>;
PopupMenuHook& popupMenuHook();

/** A menu with an action for each item. The actions of items in submenus are stored here, too. The identifier of an
    item is the position of its action in the list, counted from 1. */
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

    /** Adds an item to a submenu. Call before the submenu is added to the menu. */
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

/** Shows the menu at its origin, or at a position on the screen. The first item is "ON" if the origin lies in a block
    that can be switched off. No action runs once the origin was deleted. */
void showMenu (Menu menu, juce::Component& origin, std::optional<juce::Point<int>> screenPosition = {});

/** Shows the menu at an area of the screen, and does not add "ON". For lists of values, and for menus with a switch of
    their own. No action runs once the origin was deleted. */
void showPlainMenu (Menu menu, juce::Component& origin, juce::Rectangle<int> screenArea);

} // namespace wrenamp
