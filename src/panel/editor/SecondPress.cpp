#include "panel/editor/SecondPress.h"

namespace wrenamp
{

SecondPress::SecondPress()
{
    setMouseClickGrabsKeyboardFocus (false);
    setInterceptsMouseClicks (false, false); // not by itself: banners keep off what does
    juce::Desktop::getInstance().addGlobalMouseListener (this);
}

SecondPress::~SecondPress()
{
    juce::Desktop::getInstance().removeGlobalMouseListener (this);
}

void SecondPress::mouseDown (const juce::MouseEvent& event)
{
    auto& window = *getParentComponent();
    auto* part = event.eventComponent;
    const auto isBesideMenu = part->isCurrentlyBlockedByAnotherModalComponent();
    while (part != nullptr && part != &window && part->getParentComponent() != &window)
        part = part->getParentComponent();

    // For menus and questions, which are windows of their own, it stands before the pages too: the press may open one.
    const auto isInFront = part == nullptr || isBesideMenu;
    if (! isInFront && ! part->isKeyboardFocusContainer())
        return; // no page: what was pressed stays
    setAlwaysOnTop (isInFront);
    if (! isInFront)
        toBehind (part);

    setBounds (juce::Rectangle<int> (24, 24).withCentre (event.getEventRelativeTo (&window).getPosition()));
    setVisible (true);
    startTimer (juce::MouseEvent::getDoubleClickTimeout());
}

void SecondPress::mouseDrag (const juce::MouseEvent& event)
{
    if (! getScreenBounds().contains (event.getScreenPosition()))
        stepAside();
}

void SecondPress::stepAside()
{
    stopTimer();
    setVisible (false);
}

} // namespace wrenamp
