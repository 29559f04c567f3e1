#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Decides which component of the window has the keyboard focus. Normally that is `home`, so that its shortcuts work:
    the focus returns to it after a click on a control, a closed menu or a typed value. A control keeps the focus only
    if the player has reached it with Tab, not if it grabs the focus itself. While a page is open (a child of `home`
    that is a focus container), the focus stays in the page, at the part that was clicked last. */
class FocusManager final : private juce::MouseListener, private juce::KeyListener, private juce::FocusChangeListener
{
public:
    explicit FocusManager (juce::Component& home);
    ~FocusManager() override;

    /** Call when `home` gets the focus. A click or menu that opened a page moves the focus back to `home` when it ends;
        this function passes it on to the page before the next key arrives. */
    void passFocusToPage() const;

    /** Draws the focus outline of a button that was reached with Tab. Other controls draw their own. */
    void paintOutline (juce::Graphics&) const;

private:
    juce::Component& pageOrHome() const;  // the page on top, else `home`
    juce::Component& focusTarget() const; // the component that should have the focus
    bool mayHaveFocus (const juce::Component&, bool byTab) const;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    void globalFocusChanged (juce::Component* focused) override;
    void updateOutline (juce::Component* focused);

    juce::Component& home;

    /** The component that the player gave the focus to. Empty after a click on a control outside of pages. */
    struct Choice
    {
        juce::Component::SafePointer<juce::Component> component;
        bool isByTab = false;
    };
    Choice choice;
    bool tabPressed = false; // the next change of focus is the player's choice
    juce::Component::SafePointer<juce::Component> outlined;
};

} // namespace wrenamp
