#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Brings the keyboard back to one component after a click on a control, a closed menu or a typed value. Only what Tab
    reached keeps it, and pages that are focus containers of their own: while one is open, the keyboard is there. */
class KeyboardHome final : private juce::MouseListener, private juce::KeyListener, private juce::FocusChangeListener
{
public:
    explicit KeyboardHome (juce::Component& home);
    ~KeyboardHome() override;

    /** Frames the button that Tab reached, as the other controls do themselves. */
    void paintMark (juce::Graphics&) const;

private:
    juce::Component& top() const;   // the page on top, else home
    juce::Component& owner() const; // of the keyboard
    void mouseDown (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    void globalFocusChanged (juce::Component* focused) override;
    bool isAstray (const juce::Component* focused) const;
    void frame (juce::Component* focused);

    juce::Component& home;
    juce::WeakReference<juce::Component> pressed; // it took the keyboard at the click
    juce::WeakReference<juce::Component> keeper;  // what Tab reached last, or a click on a page
    bool wasClicked = false;                      // the keeper
    bool tabPressed = false;
    juce::Component::SafePointer<juce::Component> framed;
};

} // namespace wrenamp
