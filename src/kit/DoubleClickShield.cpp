#include "kit/DoubleClickShield.h"

namespace wrenamp
{
namespace
{

/** Returns the page that contains the component, or else its window. */
juce::Component* findPage (juce::Component& component)
{
    auto* page = &component;
    while (page->getParentComponent() != nullptr
           && (! page->isKeyboardFocusContainer() || dynamic_cast<juce::Label*> (page) != nullptr))
        page = page->getParentComponent();
    return page;
}

/** Returns the component to which the shield can be added: the window's content, or the window if it has none. */
juce::Component& findContent (juce::Component& component)
{
    auto& window = *component.getTopLevelComponent();
    const auto* const resizable = dynamic_cast<juce::ResizableWindow*> (&window);
    auto* const content = resizable != nullptr ? resizable->getContentComponent() : nullptr;
    return content != nullptr ? *content : window;
}

} // namespace

DoubleClickShield::DoubleClickShield()
{
    setAlwaysOnTop (true);
    setAccessible (false);
    setMouseClickGrabsKeyboardFocus (false);
    juce::Desktop::getInstance().addGlobalMouseListener (this);
}

DoubleClickShield::~DoubleClickShield()
{
    juce::Desktop::getInstance().removeGlobalMouseListener (this);
}

void DoubleClickShield::mouseDown (const juce::MouseEvent& event)
{
    if (event.eventComponent == this)
    {
        // A dialog or menu has not been read yet while the user keeps pressing. Elsewhere, steady presses may be meant.
        if (getCurrentlyModalComponent() != nullptr)
            startTimer (juce::MouseEvent::getDoubleClickTimeout());
        return;
    }

    // A press beside an open menu or dialog has only closed it, and belongs to no page.
    const auto isBlocked = event.eventComponent->isCurrentlyBlockedByAnotherModalComponent();
    pressedPage = isBlocked ? nullptr : findPage (*event.eventComponent);
    startBlocking (event.getScreenPosition());
    moveTo (findContent (*event.eventComponent));
    if (auto* const opened = getCurrentlyModalComponent())
        moveTo (findContent (*opened));
}

void DoubleClickShield::protectMenu (juce::Component& menu)
{
    const auto pointer = juce::Desktop::getMousePosition();
    if (! menu.getScreenBounds().contains (pointer))
        return;
    pressedPage = nullptr;
    startBlocking (pointer);
    moveTo (menu);
}

void DoubleClickShield::mouseEnter (const juce::MouseEvent& event)
{
    if (event.eventComponent == this)
        startTimer (juce::MouseEvent::getDoubleClickTimeout()); // a new page has appeared; the timer ends the blocking
    else if (isVisible())
        moveTo (findContent (*event.eventComponent));
}

void DoubleClickShield::mouseMove (const juce::MouseEvent& event)
{
    if (! pressedArea.contains (event.getScreenPosition()))
        stopBlocking();
}

void DoubleClickShield::startBlocking (juce::Point<int> screenPosition)
{
    pressedArea = juce::Rectangle<int> (24, 24).withCentre (screenPosition);
    stopTimer();
    setVisible (true);
}

void DoubleClickShield::stopBlocking()
{
    stopTimer();
    setVisible (false);
}

/** Does nothing if the pressed position is outside the window. */
void DoubleClickShield::moveTo (juce::Component& window)
{
    if (! window.getScreenBounds().contains (pressedArea.getCentre()))
        return;
    window.addChildComponent (*this);
    setBounds (window.getLocalArea (nullptr, pressedArea));
}

bool DoubleClickShield::hitTest (int, int)
{
    if (isCurrentlyBlockedByAnotherModalComponent())
        return false; // so that the control that has opened a menu stays highlighted

    const auto& window = *getParentComponent();
    auto* covered = getParentComponent();
    for (int i = window.getIndexOfChildComponent (this); --i >= 0 && covered == &window;)
    {
        auto& child = *window.getChildComponent (i);
        if (auto* const found = child.getComponentAt (child.getLocalPoint (this, getLocalBounds().getCentre())))
            covered = found;
    }
    return findPage (*covered) != pressedPage;
}

} // namespace wrenamp
