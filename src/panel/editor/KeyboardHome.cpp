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

} // namespace

KeyboardHome::KeyboardHome (juce::Component& component) : home (component)
{
    home.addMouseListener (this, true);
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

KeyboardHome::~KeyboardHome()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    home.removeMouseListener (this);
}

juce::Component& KeyboardHome::owner() const
{
    for (int i = home.getNumChildComponents(); --i >= 0;)
        if (auto* const page = home.getChildComponent (i); page->isVisible() && isPage (*page, home))
            return *page;
    return home;
}

void KeyboardHome::mouseDown (const juce::MouseEvent&)
{
    auto* const focused = juce::Component::getCurrentlyFocusedComponent();
    clicked = focused;
    pressed = home.isParentOf (focused) && ! keepsKeyboard (focused, home) ? focused : nullptr;
}

void KeyboardHome::mouseUp (const juce::MouseEvent& event)
{
    // The click itself may have opened a field to type into, or a page.
    if (! keepsKeyboard (event.eventComponent, home)
        && ! keepsKeyboard (juce::Component::getCurrentlyFocusedComponent(), home))
        owner().grabKeyboardFocus();
}

void KeyboardHome::mark (juce::Component* focused)
{
    const auto isBare = dynamic_cast<juce::Button*> (focused) != nullptr
                        && dynamic_cast<KeyFramed*> (focused) == nullptr && home.isParentOf (focused);
    // One that was clicked and opened a window gets the keyboard back from it, sometimes by way of its page.
    if (focused != clicked && home.isParentOf (focused) && ! isPage (*focused, home))
        clicked = nullptr;
    auto* const button = isBare && focused != clicked ? focused : nullptr;
    if (button != reached.getComponent())
        home.repaint();
    reached = button;
}

void KeyboardHome::paintMark (juce::Graphics& g) const
{
    if (reached != nullptr && reached->isShowing())
        paintKeyFrame (g, keyFrameAround (home.getLocalArea (reached, reached->getLocalBounds().toFloat())));
}

void KeyboardHome::globalFocusChanged (juce::Component* focused)
{
    // The framework gives the keyboard of a button that goes to one beside it, which nobody asked for.
    const auto isGone = [] (const auto& button) { return button != nullptr && ! button->isShowing(); };
    const auto comesFromGone = isGone (pressed) || isGone (reached);
    mark (focused);
    const auto* const peer = home.getPeer();
    if (peer == nullptr || ! peer->isFocused())
        return;

    // A field that closes leaves the keyboard to nobody, and a new window keeps it for itself. One that gets it back
    // after a menu gives it to what had it before: the control that was pressed, or home although a page was opened.
    auto& newOwner = owner();
    if (focused == nullptr || focused->isParentOf (&home) || focused == pressed
        || (comesFromGone && ! keepsKeyboard (focused, home)) || (focused == &home && &newOwner != &home))
        newOwner.grabKeyboardFocus();
    else if (focused == &home)
        pressed = nullptr;
}

} // namespace wrenamp
