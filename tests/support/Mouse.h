#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Sends mouse events directly to a component, which does not need a window. */
namespace wrenamp::test
{

inline juce::MouseEvent mouseAt (juce::Component& component, juce::Point<int> place, juce::ModifierKeys modifiers = {})
{
    const auto now = juce::Time::getCurrentTime();
    return { juce::Desktop::getInstance().getMainMouseSource(),
             place.toFloat(),
             modifiers,
             juce::MouseInputSource::defaultPressure,
             juce::MouseInputSource::defaultOrientation,
             juce::MouseInputSource::defaultRotation,
             juce::MouseInputSource::defaultTiltX,
             juce::MouseInputSource::defaultTiltY,
             &component,
             &component,
             now,
             place.toFloat(),
             now,
             1,
             false };
}

inline void press (juce::Component& component, juce::Point<int> place, juce::ModifierKeys modifiers = {})
{
    component.mouseDown (mouseAt (component, place, modifiers));
}

} // namespace wrenamp::test
