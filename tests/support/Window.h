#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp::test
{

inline constexpr auto rightButton = juce::ModifierKeys::rightButtonModifier;

/** A window that needs no display. Its components are showing, can have the keyboard focus, and get simulated mouse and
    keyboard events the same way as from a real window. */
class Window final : public juce::Component
{
public:
    Window (int width, int height)
    {
        setSize (width, height);
        setVisible (true);
        addToDesktop (0);
    }

    ~Window() override
    {
        lift();
        removeFromDesktop();
    }

    /** Moves the pointer. Here and below, `place` is relative to the component. */
    void point (juce::Component& component, juce::Point<float> place) { move (component, place, {}); }

    void press (juce::Component& component,
                juce::Point<float> place,
                juce::ModifierKeys button = juce::ModifierKeys::leftButtonModifier)
    {
        point (component, place);
        held = button;
        move (component, place, held);
    }

    void dragTo (juce::Component& component, juce::Point<float> place) { move (component, place, held); }

    void lift()
    {
        held = {};
        getPeer()->handleMouseEvent (juce::MouseInputSource::InputSourceType::mouse, last, {}, 0.0f, 0.0f, now);
    }

    void click (juce::Component& component,
                juce::Point<float> place,
                juce::ModifierKeys button = juce::ModifierKeys::leftButtonModifier)
    {
        now += 2000; // too late for a double click
        press (component, place, button);
        lift();
    }

    void doubleClick (juce::Component& component, juce::Point<float> place)
    {
        click (component, place);
        press (component, place);
        lift();
    }

    /** Positive notches turn the wheel away from the user. */
    void turnWheel (juce::Component& component, juce::Point<float> place, float notches)
    {
        point (component, place);
        getPeer()->handleMouseWheel (
            juce::MouseInputSource::InputSourceType::mouse, last, ++now, { 0.0f, 0.2f * notches, false, false, false });
    }

    void type (const juce::String& text)
    {
        for (auto letter : text)
            getPeer()->handleKeyPress (juce::KeyPress ((int) letter, {}, letter));
    }

    void type (int keyCode) { getPeer()->handleKeyPress (juce::KeyPress (keyCode)); }

private:
    struct Peer final : juce::ComponentPeer
    {
        using ComponentPeer::ComponentPeer;

        void* getNativeHandle() const override { return nullptr; }
        void setVisible (bool) override {}
        void setTitle (const juce::String&) override {}
        void setBounds (const juce::Rectangle<int>& newBounds, bool) override { bounds = newBounds; }
        juce::Rectangle<int> getBounds() const override { return bounds; }
        juce::Point<float> localToGlobal (juce::Point<float> place) override { return place; }
        juce::Point<float> globalToLocal (juce::Point<float> place) override { return place; }
        void setMinimised (bool) override {}
        bool isMinimised() const override { return false; }
        bool isShowing() const { return true; } // overrides a function that exists only in JUCE 8
        void setFullScreen (bool) override {}
        bool isFullScreen() const override { return false; }
        void setIcon (const juce::Image&) override {}
        bool contains (juce::Point<int> place, bool) const override { return bounds.withZeroOrigin().contains (place); }
        OptionalBorderSize getFrameSizeIfPresent() const override
        {
            return OptionalBorderSize (juce::BorderSize<int>());
        }
        juce::BorderSize<int> getFrameSize() const override { return {}; }
        bool setAlwaysOnTop (bool) override { return true; }
        void toFront (bool) override {}
        void toBehind (ComponentPeer*) override {}
        bool isFocused() const override { return true; }
        void grabFocus() override {}
        void repaint (const juce::Rectangle<int>&) override {}
        void performAnyPendingRepaintsNow() override {}
        void setAlpha (float) override {}
        juce::StringArray getAvailableRenderingEngines() override { return {}; }
        void textInputRequired (juce::Point<int>, juce::TextInputTarget&) override {}

        juce::Rectangle<int> bounds;
    };

    juce::ComponentPeer* createNewPeer (int styleFlags, void*) override { return new Peer (*this, styleFlags); }

    void move (juce::Component& component, juce::Point<float> place, juce::ModifierKeys buttons)
    {
        last = getLocalPoint (&component, place);
        getPeer()->handleMouseEvent (juce::MouseInputSource::InputSourceType::mouse, last, buttons, 0.0f, 0.0f, ++now);
    }

    juce::Point<float> last;
    juce::ModifierKeys held;
    juce::int64 now = juce::Time::currentTimeMillis();
};

} // namespace wrenamp::test
