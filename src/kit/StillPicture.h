#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** What stands still in a moving component: painted once for the screen that it is on, and then copied. */
class StillPicture
{
public:
    /** An overlay lets through what is painted before it, in an opaque component too. */
    explicit StillPicture (bool overlay = false) : isOverlay (overlay) {}

    /** Covers the component. `paint` is called when there is no picture that fits. */
    void draw (juce::Graphics&, const juce::Component&, const std::function<void (juce::Graphics&)>& paint);

    /** After a change of what it shows. */
    void forget() { image = {}; }

private:
    const bool isOverlay;
    juce::Image image;
    float scale = 0.0f;
    juce::Point<float> offset;
};

} // namespace wrenamp
