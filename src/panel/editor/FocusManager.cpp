#include "panel/editor/FocusManager.h"

#include "kit/KeyControl.h"

namespace wrenamp
{
namespace
{

/** A page is a direct child of `home`. Deeper components, such as labels, may be focus containers as well. */
bool isPage (const juce::Component& component, const juce::Component& home)
{
    return component.getParentComponent() == &home && component.isKeyboardFocusContainer();
}

/** Returns whether the component is a text field, a page or part of a page: these keep the keyboard focus. */
bool keepsKeyboard (const juce::Component* component, const juce::Component& home)
{
    for (; component != nullptr; component = component->getParentComponent())
        if (isPage (*component, home) || dynamic_cast<const juce::TextEditor*> (component) != nullptr)
            return true;
    return false;
}

/** Returns the component that gets the keyboard focus after a click on a part of a page. */
juce::Component* focusableParentOf (juce::Component& clicked)
{
    auto* taker = clicked.getMouseClickGrabsKeyboardFocus() ? &clicked : clicked.getParentComponent();
    while (! taker->getWantsKeyboardFocus())
        taker = taker->getParentComponent();
    return taker;
}

/** Menus don't count: they never take the keyboard focus. A dialog that is just opening may not have it yet, and would
    lose it if another component grabbed it now. */
bool isDialogOpen()
{
    return dynamic_cast<juce::TopLevelWindow*> (juce::Component::getCurrentlyModalComponent()) != nullptr;
}

/** Returns whether a component was deleted, hidden or disabled, so that no key reaches it. */
bool isGone (const juce::WeakReference<juce::Component>& component)
{
    return component.wasObjectDeleted()
           || (component != nullptr && ! (component->isShowing() && component->isEnabled()));
}

} // namespace

FocusManager::FocusManager (juce::Component& component) : home (component)
{
    home.addMouseListener (this, true);
    home.addKeyListener (this);
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

FocusManager::~FocusManager()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    home.removeKeyListener (this);
    home.removeMouseListener (this);
}

juce::Component& FocusManager::top() const
{
    for (int i = home.getNumChildComponents(); --i >= 0;)
        if (auto* const page = home.getChildComponent (i); page->isVisible() && isPage (*page, home))
            return *page;
    return home;
}

juce::Component& FocusManager::focusTarget() const
{
    auto& place = top();
    return focusOwner != nullptr && ! isGone (focusOwner) && place.isParentOf (focusOwner) ? *focusOwner : place;
}

void FocusManager::mouseDown (const juce::MouseEvent& event)
{
    tabPressed = false;
    auto* const focused = juce::Component::getCurrentlyFocusedComponent();
    pressed = home.isParentOf (focused) && ! keepsKeyboard (focused, home) ? focused : nullptr;

    focusOwner = nullptr;
    wasClicked = true;
    if (keepsKeyboard (event.eventComponent, home))
    {
        // Remember the component even if it can't get the focus yet: when another window has just closed, no component
        // has it for a moment.
        focusOwner = focusableParentOf (*event.eventComponent);
        if (home.isParentOf (focused) && dynamic_cast<juce::TextEditor*> (focused) == nullptr)
            focusOwner->grabKeyboardFocus();
    }
    frame (nullptr);
}

void FocusManager::mouseUp (const juce::MouseEvent& event)
{
    // The click itself may have opened a text field or a page, which then keeps the focus.
    if (! keepsKeyboard (event.eventComponent, home)
        && ! keepsKeyboard (juce::Component::getCurrentlyFocusedComponent(), home))
        top().grabKeyboardFocus();
}

bool FocusManager::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    tabPressed = key.isKeyCode (juce::KeyPress::tabKey);
    return false;
}

void FocusManager::globalFocusChanged (juce::Component* focused)
{
    const auto byTab = std::exchange (tabPressed, false);
    if (const auto* const peer = home.getPeer(); peer != nullptr && peer->isFocused() && ! isDialogOpen())
    {
        if (! byTab && isFocusMisplaced (focused))
            focusTarget().grabKeyboardFocus();
        else if (focused != focusOwner && (focused == &home || home.isParentOf (focused)))
        {
            focusOwner = focused;
            wasClicked = false;
        }
        if (focused == &home)
            pressed = nullptr;
    }
    frame (focused);
}

/** Returns whether JUCE has moved the focus there by itself, and not the player. */
bool FocusManager::isFocusMisplaced (const juce::Component* focused) const
{
    // After a text field has closed, no component has the focus. In a new window, the window itself has it.
    if (focused == nullptr || focused->isParentOf (&home))
        return true;
    if (! home.isParentOf (focused) && focused != &home)
        return false;
    if (focused == &focusTarget() || dynamic_cast<const juce::TextEditor*> (focused) != nullptr)
        return false;

    // A component that is hidden or disabled passes the focus to a neighbour. When the window gets the focus back,
    // after a menu or from another window, JUCE restores it to the component that had it last: the control that was
    // pressed, a button that was clicked earlier, or `home` even if a page has been opened since.
    const auto& place = top();
    return isGone (pressed) || isGone (focusOwner) || focused == pressed || focused == &place
           || ! place.isParentOf (focused) || focused == home.getPeer()->getLastFocusedSubcomponent();
}

void FocusManager::frame (juce::Component* focused)
{
    const auto isBare = dynamic_cast<juce::Button*> (focused) != nullptr
                        && dynamic_cast<DrawsFocusOutline*> (focused) == nullptr && home.isParentOf (focused);
    auto* const button = isBare && focused == focusOwner && ! wasClicked ? focused : nullptr;
    if (button != framed.getComponent())
        home.repaint();
    framed = button;
}

void FocusManager::paintMark (juce::Graphics& g) const
{
    if (framed != nullptr && framed->isShowing())
        paintFocusOutline (g, focusOutlineAround (home.getLocalArea (framed, framed->getLocalBounds().toFloat())));
}

} // namespace wrenamp
