#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <type_traits>

namespace wrenamp
{

/** Assigns a value that a component shows. If it has changed, repaints the component, or only `area` of it. */
template <typename Value>
void setAndRepaint (juce::Component& component,
                    Value& current,
                    std::type_identity_t<Value> newValue,
                    juce::Rectangle<int> area = {})
{
    if (current == newValue)
        return;
    current = std::move (newValue);
    if (area.isEmpty())
        component.repaint();
    else
        component.repaint (area);
}

} // namespace wrenamp
