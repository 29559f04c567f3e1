#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <variant>

namespace wrenamp
{

/** A cached image of a component. It has the resolution of the screen, so that its pixels can be copied unchanged. */
class PixelCache
{
public:
    /** The image of an overlay is transparent even if the component is opaque. */
    explicit PixelCache (bool overlay) : isOverlay (overlay) {}

    /** Draws the image, which `paint` renews if it is `outdated` or no longer fits the component on the screen. */
    void
    draw (juce::Graphics&, const juce::Component&, bool outdated, const std::function<void (juce::Graphics&)>& paint);

private:
    const bool isOverlay;
    juce::Image image;
    float scale = 0.0f;
    juce::Point<float> offset;
};

/** The static part of an animated component. It is painted once, and copied until a value in `Shown` changes. */
template <typename Shown = std::monostate>
class StillPicture
{
public:
    explicit StillPicture (bool overlay = false) : copy (overlay) {}

    /** A function pointer, so that the picture can't depend on captured values, which are not compared. */
    using Paint = void (*) (juce::Graphics&, juce::Rectangle<float> area, const Shown&);

    /** Draws the picture over the whole component. */
    void draw (juce::Graphics& g, const juce::Component& component, const Shown& now, Paint paint)
    {
        const auto isOther = shown != now;
        if (isOther)
            shown = now;
        copy.draw (
            g, component, isOther, [&] (auto& painter) { paint (painter, component.getLocalBounds().toFloat(), now); });
    }

private:
    PixelCache copy;
    std::optional<Shown> shown;
};

} // namespace wrenamp
