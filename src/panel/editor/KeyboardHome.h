#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Brings the keyboard back to one component after a click on a control, a closed menu or a typed value. Only what Tab
    reached keeps it, and pages that are focus containers of their own. */
class KeyboardHome final : private juce::MouseListener, private juce::FocusChangeListener
{
public:
    explicit KeyboardHome (juce::Component& home);
    ~KeyboardHome() override;

private:
    void mouseUp (const juce::MouseEvent&) override;
    void globalFocusChanged (juce::Component* focused) override;

    juce::Component& home;
};

} // namespace wrenamp
