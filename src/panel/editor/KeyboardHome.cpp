#include "panel/editor/KeyboardHome.h"

namespace wrenamp
{

namespace
{

/** A field to type into, or a part of a page that is a focus container of its own. */
bool keepsKeyboard (const juce::Component* component, const juce::Component& home)
{
    for (; component != nullptr && component != &home; component = component->getParentComponent())
        if (component->isKeyboardFocusContainer() || dynamic_cast<const juce::TextEditor*> (component) != nullptr)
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

void KeyboardHome::mouseUp (const juce::MouseEvent& event)
{
    // The click itself may have opened a field to type into, or a page.
    if (! keepsKeyboard (event.eventComponent, home)
        && ! keepsKeyboard (juce::Component::getCurrentlyFocusedComponent(), home))
        home.grabKeyboardFocus();
}

void KeyboardHome::globalFocusChanged (juce::Component* focused)
{
    // A field that closes leaves the keyboard to nobody, and a new window keeps it for itself.
    const auto* const peer = home.getPeer();
    if (peer != nullptr && peer->isFocused() && (focused == nullptr || focused->isParentOf (&home)))
        home.grabKeyboardFocus();
}

} // namespace wrenamp
