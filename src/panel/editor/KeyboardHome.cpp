#include "panel/editor/KeyboardHome.h"

namespace wrenamp
{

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
    for (auto* component = event.eventComponent; component != nullptr && component != &home;
         component = component->getParentComponent())
        if (component->isKeyboardFocusContainer() || dynamic_cast<juce::TextEditor*> (component) != nullptr)
            return;

    // The click itself may have opened a field to type into.
    if (dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent()) == nullptr)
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
