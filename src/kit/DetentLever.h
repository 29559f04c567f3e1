#pragma once

#include "kit/KeyControl.h"

#include <functional>

namespace wrenamp::face
{

/** The base class of levers with detents. The handle moves like a mass on a damped spring. Subclasses draw it and
    define the positions of the detents. */
class DetentLever : public KeyControl<juce::Component>, protected juce::Timer
{
public:
    int getDetents() const noexcept { return detents; }
    int getCurrent() const noexcept { return current; }
    float getPosition() const noexcept { return position; }
    bool isDragging() const noexcept { return dragging; }

    /** Moves the handle without calling onChange. There is no animation while the lever is not on screen. */
    void showDetent (int detent);

    /** Finishes the animation at once. */
    void finishAnimation();

    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

    /** Advances the animation by one step. Called 60 times a second while the handle moves. */
    void timerCallback() override;

    std::function<void (int)> onChange;
    std::function<void()> onRelease;
    std::function<void (float)> onPosition; // in detents, after each movement of the handle

protected:
    explicit DetentLever (int numDetents);

    virtual float detentToPixel (float detent) const = 0;

    /** The result must lie within the range of the detents. */
    virtual float pixelToDetent (float pixel) const = 0;

    /** Moves the handle, and calls onChange if the detent is a new one. */
    void moveTo (int detent);
    void grab (float pixel);
    void drag (float pixel);
    void release();

private:
    void moveByKeys (int steps) override;
    bool isFirstOnTop() const override { return true; }
    void glideTo (int detent);
    int clamped (int detent) const;

    const int detents;
    int current = 0;
    bool dragging = false;
    float grabOffset = 0.0f; // from the pointer to the handle's centre
    float position = 0.0f;   // in detents
    float target = 0.0f;     // in detents
    float velocity = 0.0f;   // in detents per second
};

} // namespace wrenamp::face
