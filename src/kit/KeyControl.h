#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>

namespace wrenamp
{

/** Above the controls: takes a run of key presses on one of them for a single edit. */
struct KeyRunListener
{
    virtual ~KeyRunListener() = default;
    virtual void keyRunBegins() = 0;
    virtual void keyRunEnds() = 0;
};

/** What is drawn around the control that Tab reached. */
juce::Path keyFrameAround (juce::Rectangle<float>);
void paintKeyFrame (juce::Graphics&, const juce::Path&);

/** What all controls do alike when the keyboard moves them. */
class KeyHand final : private juce::Timer
{
public:
    explicit KeyHand (juce::Component& controlToMove);
    ~KeyHand() override;

    /** Turns a key into steps up the scale, or down when negative. False when the key is not for the control. */
    bool press (const juce::KeyPress&, bool firstOnTop, const std::function<void (int steps)>& move);

    void take (juce::Component::FocusChangeType);
    void letGo();
    void paintMark (juce::Graphics&, const juce::Path& outline) const;
    juce::Path frame() const { return keyFrameAround (control.getLocalBounds().toFloat()); }

private:
    void beginRun();
    void endRun();
    void timerCallback() override { endRun(); }

    juce::Component& control;
    bool marked = false;
    bool running = false;
    juce::Component::SafePointer<juce::Component> listener; // of this run
};

/** Shows by itself that it has the keyboard. */
struct KeyFramed
{
    virtual ~KeyFramed() = default;
};

/** The base of knobs, rails, levers and switches: Tab reaches them, which a frame shows, and then the arrows move them
    by a step, the page keys by ten, and Home and End all the way. */
template <typename Widget>
class KeyControl : public Widget, public KeyFramed
{
public:
    using Widget::Widget;

    bool keyPressed (const juce::KeyPress& key) override
    {
        return hand.press (key, isFirstOnTop(), [this] (int steps) { moveByKeys (steps); }) || Widget::keyPressed (key);
    }

    void focusGained (juce::Component::FocusChangeType cause) override
    {
        Widget::focusGained (cause);
        hand.take (cause);
    }

    void focusLost (juce::Component::FocusChangeType cause) override
    {
        Widget::focusLost (cause);
        hand.letGo();
    }

    void paintOverChildren (juce::Graphics& g) override { hand.paintMark (g, keyFrame()); }

protected:
    /** As one gesture. Home and End ask for more steps than any scale has. */
    virtual void moveByKeys (int steps) = 0;

    /** A list that is read downwards, and not a scale that goes up. */
    virtual bool isFirstOnTop() const { return false; }

    /** What is drawn around the control while the keys move it. */
    virtual juce::Path keyFrame() const { return hand.frame(); }

private:
    KeyHand hand { *this };
};

/** Where a value is after so many steps: each is a hundredth of the way, or the smallest change that the value knows
    where that is more. The scale turns places from 0 to 1 into values. */
double movedBySteps (
    double value, double place, int steps, double smallestChange, const std::function<double (double)>& scale);

float movedBySteps (const juce::RangedAudioParameter&, int steps);

} // namespace wrenamp
