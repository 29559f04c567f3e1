#include "panel/editor/DoubleClickShield.h"

#include "panel/block/MissingFileBanner.h"

namespace wrenamp
{

DoubleClickShield::DoubleClickShield()
{
    setMouseClickGrabsKeyboardFocus (false);
    getProperties().set (ui::MissingFileBanner::ignoredProperty, true); // it is only there for a moment
    juce::Desktop::getInstance().addGlobalMouseListener (this);
}

DoubleClickShield::~DoubleClickShield()
{
    juce::Desktop::getInstance().removeGlobalMouseListener (this);
}

void DoubleClickShield::mouseDown (const juce::MouseEvent& event)
{
    auto& window = *getParentComponent();
    auto* part = event.eventComponent;
    const auto isBesideMenu = part->isCurrentlyBlockedByAnotherModalComponent();
    while (part != nullptr && part != &window && part->getParentComponent() != &window)
        part = part->getParentComponent();

    // A press in or beside a menu or dialog may open a page. The shield then has to lie in front of all pages.
    const auto isInFront = part == nullptr || isBesideMenu;
    if (! isInFront && ! part->isKeyboardFocusContainer())
        return; // not on a page: the pressed control stays where it is
    setAlwaysOnTop (isInFront);
    if (! isInFront)
        toBehind (part);

    setBounds (juce::Rectangle<int> (24, 24).withCentre (event.getEventRelativeTo (&window).getPosition()));
    setVisible (true);
    startTimer (juce::MouseEvent::getDoubleClickTimeout());
}

void DoubleClickShield::mouseDrag (const juce::MouseEvent& event)
{
    if (! getScreenBounds().contains (event.getScreenPosition()))
        stopBlocking();
}

void DoubleClickShield::stopBlocking()
{
    stopTimer();
    setVisible (false);
}

} // namespace wrenamp
