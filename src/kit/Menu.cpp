#include "kit/Menu.h"

#include "kit/OnFirst.h"
#include "kit/Tell.h"

namespace wrenamp
{

std::function<void (int)> chosenItemOf (Menu& menu, juce::Component& origin)
{
    return [alive = juce::Component::SafePointer (&origin), actions = std::move (menu.actions)] (int result)
    {
        if (alive != nullptr && juce::isPositiveAndBelow (result - 1, static_cast<int> (actions.size())))
            tell (actions[static_cast<std::size_t> (result) - 1]);
    };
}

void showMenu (Menu menu, juce::Component& origin, std::optional<juce::Point<int>> screenPosition)
{
    auto options = juce::PopupMenu::Options().withTargetComponent (origin);
    if (screenPosition)
        options = options.withTargetScreenArea ({ screenPosition->x, screenPosition->y, 1, 1 });
    onfirst::show (menu.menu, &origin, options, chosenItemOf (menu, origin));
}

} // namespace wrenamp
