#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Gives the keyboard focus back to one component, `home`, after a click on a control, a closed menu or a typed value,
    so that its shortcuts keep working. A control that was reached with Tab keeps the focus. While a page is open (a
    child of `home` that is a focus container), the focus stays in the page. */
class FocusManager final : private juce::MouseListener, private juce::KeyListener, private juce::FocusChangeListener
{
public:
    explicit FocusManager (juce::Component& home);
    ~FocusManager() override;

    /** Draws the focus frame of a button that was reached with Tab. Other controls draw their own. */
    void paintMark (juce::Graphics&) const;

private:
    juce::Component& top() const;         // the page on top, else home
    juce::Component& focusTarget() const; // the component that should have the focus
    void mouseDown (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    void globalFocusChanged (juce::Component* focused) override;
    bool isFocusMisplaced (const juce::Component* focused) const;
    void frame (juce::Component* focused);

    juce::Component& home;
    juce::WeakReference<juce::Component> pressed;    // had the focus at the last mouse press
    juce::WeakReference<juce::Component> focusOwner; // keeps the focus: reached with Tab, or clicked on a page
    bool wasClicked = false;                         // whether `focusOwner` was clicked, not reached with Tab
    bool tabPressed = false;
    juce::Component::SafePointer<juce::Component> framed;
};

} // namespace wrenamp
