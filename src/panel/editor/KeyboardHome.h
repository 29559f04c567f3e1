#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Brings the keyboard back to one component after a click on a control, a closed menu or a typed value. Only what Tab
    reached keeps it, and pages that are focus containers of their own: while one is open, the keyboard is there. */
class KeyboardHome final : private juce::MouseListener, private juce::FocusChangeListener
{
public:
    explicit KeyboardHome (juce::Component& home);
    ~KeyboardHome() override;

    /** Frames the button that Tab reached, as the other controls do themselves. */
    void paintMark (juce::Graphics&) const;

private:
    juce::Component& owner() const; // the page on top, else home
    void mouseDown (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void globalFocusChanged (juce::Component* focused) override;
    void mark (juce::Component* focused);

    juce::Component& home;
    juce::Component::SafePointer<juce::Component> pressed; // it took the keyboard at the click
    juce::Component::SafePointer<juce::Component> clicked; // had the keyboard at the last click, and still has it
    juce::Component::SafePointer<juce::Component> reached; // a button, by Tab
};

} // namespace wrenamp
