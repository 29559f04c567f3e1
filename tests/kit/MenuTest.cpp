#include "kit/ShownMenu.h"
#include "support/Window.h"

#include <gtest/gtest.h>

namespace wrenamp
{
namespace
{

/** A control that is lit while the pointer is over it, and opens a menu when it is pressed. */
struct LitControl final : juce::Component
{
    void mouseEnter (const juce::MouseEvent&) override { lit = true; }
    void mouseExit (const juce::MouseEvent&) override { lit = false; }
    void mouseUp (const juce::MouseEvent&) override { lit = true; }
    void mouseDown (const juce::MouseEvent&) override
    {
        showPopupMenu ({}, {}, [] (int) {});
    }

    bool lit = false;
};

TEST (Menu, EndsTheHoverStateIfThePointerLeavesDuringAMenu)
{
    test::Window window (200, 100);
    LitControl control;
    juce::Component menu;
    for (auto* part : std::initializer_list<juce::Component*> { &control, &menu })
    {
        window.addAndMakeVisible (part);
        part->setBounds (part == &menu ? 100 : 0, 0, 50, 50);
    }

    ShownMenu shown;
    for (const auto leaves : { true, false })
    {
        window.click (control, { 10.0f, 10.0f });
        ASSERT_TRUE (control.lit);
        menu.enterModalState (false); // like a real menu, which takes all mouse events
        if (leaves)
            window.movePointer (menu, { 10.0f, 10.0f });
        menu.exitModalState (0);
        shown.dismiss();
        EXPECT_EQ (control.lit, ! leaves);
    }
}

} // namespace
} // namespace wrenamp
