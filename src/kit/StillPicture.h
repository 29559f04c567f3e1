#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <variant>

namespace wrenamp
{

/** A component's picture as the screen that it is on shows it, to be copied pixel for pixel. */
class ScreenCopy
{
public:
    /** An overlay lets through what is painted before it, in an opaque component too. */
    explicit ScreenCopy (bool overlay) : isOverlay (overlay) {}

    /** `paint` is called when there is no picture that fits, or when it is `outdated`. */
    void
    draw (juce::Graphics&, const juce::Component&, bool outdated, const std::function<void (juce::Graphics&)>& paint);

private:
    const bool isOverlay;
    juce::Image image;
    float scale = 0.0f;
    juce::Point<float> offset;
};

/** What stands still in a moving component: painted once, and then copied until it shows something else. */
template <typename Shown = std::monostate>
class StillPicture
{
public:
    explicit StillPicture (bool overlay = false) : copy (overlay) {}

    /** A plain function, so that the picture can't show what it doesn't compare. */
    using Paint = void (*) (juce::Graphics&, juce::Rectangle<float> area, const Shown&);

    /** Covers the component. */
    void draw (juce::Graphics& g, const juce::Component& component, const Shown& now, Paint paint)
    {
        const auto isOther = shown != now;
        if (isOther)
            shown = now;
        copy.draw (
            g, component, isOther, [&] (auto& painter) { paint (painter, component.getLocalBounds().toFloat(), now); });
    }

private:
    ScreenCopy copy;
    std::optional<Shown> shown;
};

} // namespace wrenamp
