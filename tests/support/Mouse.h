#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Hands to components, without a window on screen. */
namespace wrenamp::support
{

/** A mouse event at a place in the component, as its handlers get it. */
inline juce::MouseEvent mouseAt (juce::Component& component,
                                 juce::Point<float> place,
                                 juce::ModifierKeys modifiers = juce::ModifierKeys::leftButtonModifier,
                                 juce::Point<float> pressedAt = { -1.0f, -1.0f })
{
    const auto now = juce::Time::getCurrentTime();
    const auto dragged = pressedAt.x >= 0.0f;
    return { juce::Desktop::getInstance().getMainMouseSource(),
             place,
             modifiers,
             juce::MouseInputSource::defaultPressure,
             juce::MouseInputSource::defaultOrientation,
             juce::MouseInputSource::defaultRotation,
             juce::MouseInputSource::defaultTiltX,
             juce::MouseInputSource::defaultTiltY,
             &component,
             &component,
             now,
             dragged ? pressedAt : place,
             now,
             1,
             dragged };
}

inline void press (juce::Component& component, juce::Point<int> place, juce::ModifierKeys modifiers = {})
{
    component.mouseDown (mouseAt (component, place.toFloat(), modifiers));
}

} // namespace wrenamp::support
