#include "panel/editor/SecondPress.h"

namespace wrenamp
{

SecondPress::SecondPress()
{
    setMouseClickGrabsKeyboardFocus (false);
    juce::Desktop::getInstance().addGlobalMouseListener (this);
}

SecondPress::~SecondPress()
{
    juce::Desktop::getInstance().removeGlobalMouseListener (this);
}

void SecondPress::mouseDown (const juce::MouseEvent& event)
{
    auto& window = *getParentComponent();
    const auto* part = event.eventComponent;
    while (part != nullptr && part != &window && part->getParentComponent() != &window)
        part = part->getParentComponent();
    if (part != nullptr && window.getIndexOfChildComponent (part) < window.getIndexOfChildComponent (this))
        return; // it stays

    setBounds (juce::Rectangle<int> (24, 24).withCentre (event.getEventRelativeTo (&window).getPosition()));
    setVisible (true);
    startTimer (juce::MouseEvent::getDoubleClickTimeout());
}

void SecondPress::timerCallback()
{
    stopTimer();
    setVisible (false);
}

} // namespace wrenamp
