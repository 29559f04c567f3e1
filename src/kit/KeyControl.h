#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>

namespace wrenamp
{

/** Implemented by a parent of the controls, to combine a series of key presses on a control into one undo step. */
struct KeyRunListener
{
    virtual ~KeyRunListener() = default;
    virtual void keyRunBegins() = 0;
    virtual void keyRunEnds() = 0;
};

/** Returns the outline to draw around an area that has the keyboard focus. */
juce::Path focusOutlineAround (juce::Rectangle<float>);
void paintFocusOutline (juce::Graphics&, const juce::Path&);

/** The keyboard handling that all controls share. */
class KeyHandler final : private juce::Timer
{
public:
    explicit KeyHandler (juce::Component& controlToMove);
    ~KeyHandler() override;

    /** Calls `move` with the steps of the key, negative for down. Returns false if the control does not use the key. */
    bool press (const juce::KeyPress&, bool firstOnTop, const std::function<void (int steps)>& move);

    void focusWasGained (juce::Component::FocusChangeType);
    void focusWasLost();
    void paintOutline (juce::Graphics&, const juce::Path& outline) const;
    juce::Path defaultOutline() const { return focusOutlineAround (control.getLocalBounds().toFloat()); }

private:
    void beginRun();
    void endRun();
    void timerCallback() override { endRun(); }

    juce::Component& control;
    bool isOutlined = false;
    bool running = false;
    juce::Component::SafePointer<juce::Component> listener; // notified when a series of key presses begins and ends
};

/** Marks components that draw their own focus outline. */
struct DrawsFocusOutline
{
    virtual ~DrawsFocusOutline() = default;
};

/** The base class of knobs, rails, levers and switches. Tab gives them the keyboard focus, which an outline shows. The
    arrow keys then move them by one step, Page Up and Page Down by ten, Home and End to the ends of their range. */
template <typename Widget>
class KeyControl : public Widget, public DrawsFocusOutline
{
public:
    using Widget::Widget;

    bool keyPressed (const juce::KeyPress& key) override
    {
        return keyHandler.press (key, isFirstOnTop(), [this] (int steps) { moveByKeys (steps); })
               || Widget::keyPressed (key);
    }

    void focusGained (juce::Component::FocusChangeType cause) override
    {
        Widget::focusGained (cause);
        keyHandler.focusWasGained (cause);
    }

    void focusLost (juce::Component::FocusChangeType cause) override
    {
        Widget::focusLost (cause);
        keyHandler.focusWasLost();
    }

    void paintOverChildren (juce::Graphics& g) override { keyHandler.paintOutline (g, focusOutline()); }

protected:
    /** Moves the control as one gesture. Home and End pass more steps than any range has. */
    virtual void moveByKeys (int steps) = 0;

    /** Returns true for a list, where the down key selects the next item instead of lowering a value. */
    virtual bool isFirstOnTop() const { return false; }

    /** Returns the shape of the focus outline. */
    virtual juce::Path focusOutline() const { return keyHandler.defaultOutline(); }

private:
    KeyHandler keyHandler { *this };
};

/** Returns the value after a number of steps. A step is a hundredth of the range, or `smallestChange` if that is more.
    `position` is the value's position in its range, from 0 to 1, and `scale` converts positions to values. */
double movedBySteps (
    double value, double position, int steps, double smallestChange, const std::function<double (double)>& scale);

float movedBySteps (const juce::RangedAudioParameter&, int steps);

} // namespace wrenamp
