#include "panel/editor/KeyboardHome.h"

#include "kit/KeyControl.h"

namespace wrenamp
{
namespace
{

/** Smaller parts may be focus containers as well, such as every label. */
bool isPage (const juce::Component& component, const juce::Component& home)
{
    return component.getParentComponent() == &home && component.isKeyboardFocusContainer();
}

/** A field to type into, or a part of a page. */
bool keepsKeyboard (const juce::Component* component, const juce::Component& home)
{
    for (; component != nullptr; component = component->getParentComponent())
        if (isPage (*component, home) || dynamic_cast<const juce::TextEditor*> (component) != nullptr)
            return true;
    return false;
}

/** What the keyboard belongs to after a click on a part of a page. */
juce::Component* takerOf (juce::Component& clicked)
{
    auto* taker = clicked.getMouseClickGrabsKeyboardFocus() ? &clicked : clicked.getParentComponent();
    while (! taker->getWantsKeyboardFocus())
        taker = taker->getParentComponent();
    return taker;
}

/** One that is just opening may not have the keyboard yet, and would lose it again. Menus never take it. */
bool isDialogOpen()
{
    return dynamic_cast<juce::TopLevelWindow*> (juce::Component::getCurrentlyModalComponent()) != nullptr;
}

/** Deleted, hidden or switched off: no key reaches it. */
bool isGone (const juce::WeakReference<juce::Component>& component)
{
    return component.wasObjectDeleted()
           || (component != nullptr && ! (component->isShowing() && component->isEnabled()));
}

} // namespace

KeyboardHome::KeyboardHome (juce::Component& component) : home (component)
{
    home.addMouseListener (this, true);
    home.addKeyListener (this);
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

KeyboardHome::~KeyboardHome()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    home.removeKeyListener (this);
    home.removeMouseListener (this);
}

juce::Component& KeyboardHome::top() const
{
    for (int i = home.getNumChildComponents(); --i >= 0;)
        if (auto* const page = home.getChildComponent (i); page->isVisible() && isPage (*page, home))
            return *page;
    return home;
}

juce::Component& KeyboardHome::owner() const
{
    auto& place = top();
    return keeper != nullptr && ! isGone (keeper) && place.isParentOf (keeper) ? *keeper : place;
}

void KeyboardHome::mouseDown (const juce::MouseEvent& event)
{
    tabPressed = false;
    auto* const focused = juce::Component::getCurrentlyFocusedComponent();
    pressed = home.isParentOf (focused) && ! keepsKeyboard (focused, home) ? focused : nullptr;

    keeper = nullptr;
    wasClicked = true;
    if (keepsKeyboard (event.eventComponent, home))
    {
        // It may not have it yet: a window that has just closed leaves it to nobody for a moment.
        keeper = takerOf (*event.eventComponent);
        if (home.isParentOf (focused) && dynamic_cast<juce::TextEditor*> (focused) == nullptr)
            keeper->grabKeyboardFocus();
    }
    frame (nullptr);
}

void KeyboardHome::mouseUp (const juce::MouseEvent& event)
{
    // The click itself may have opened a field to type into, or a page.
    if (! keepsKeyboard (event.eventComponent, home)
        && ! keepsKeyboard (juce::Component::getCurrentlyFocusedComponent(), home))
        top().grabKeyboardFocus();
}

bool KeyboardHome::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    tabPressed = key.isKeyCode (juce::KeyPress::tabKey);
    return false;
}

void KeyboardHome::globalFocusChanged (juce::Component* focused)
{
    const auto byTab = std::exchange (tabPressed, false);
    if (const auto* const peer = home.getPeer(); peer != nullptr && peer->isFocused() && ! isDialogOpen())
    {
        if (! byTab && isAstray (focused))
            owner().grabKeyboardFocus();
        else if (focused != keeper && (focused == &home || home.isParentOf (focused)))
        {
            keeper = focused;
            wasClicked = false;
        }
        if (focused == &home)
            pressed = nullptr;
    }
    frame (focused);
}

/** Whether the framework alone has put the keyboard there. */
bool KeyboardHome::isAstray (const juce::Component* focused) const
{
    // A field that closes leaves the keyboard to nobody, and a new window keeps it for itself.
    if (focused == nullptr || focused->isParentOf (&home))
        return true;
    if (! home.isParentOf (focused) && focused != &home)
        return false;
    if (focused == &owner() || dynamic_cast<const juce::TextEditor*> (focused) != nullptr)
        return false;

    // What goes gives it to something beside it. A window that gets it back, after a menu or from another window, gives
    // it to what had it before: the control that was pressed, a button that was clicked earlier, or home although a
    // page was opened.
    const auto& place = top();
    return isGone (pressed) || isGone (keeper) || focused == pressed || focused == &place
           || ! place.isParentOf (focused) || focused == home.getPeer()->getLastFocusedSubcomponent();
}

void KeyboardHome::frame (juce::Component* focused)
{
    const auto isBare = dynamic_cast<juce::Button*> (focused) != nullptr
                        && dynamic_cast<KeyFramed*> (focused) == nullptr && home.isParentOf (focused);
    auto* const button = isBare && focused == keeper && ! wasClicked ? focused : nullptr;
    if (button != framed.getComponent())
        home.repaint();
    framed = button;
}

void KeyboardHome::paintMark (juce::Graphics& g) const
{
    if (framed != nullptr && framed->isShowing())
        paintKeyFrame (g, keyFrameAround (home.getLocalArea (framed, framed->getLocalBounds().toFloat())));
}

} // namespace wrenamp
