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

/** The static part of an animated component. It is painted once, and copied until a value in `Content` changes. */
template <typename Content = std::monostate>
class StillPicture
{
public:
    explicit StillPicture (bool overlay = false) : cache (overlay) {}

    /** A function pointer, because a lambda's captured values could change without a new picture. */
    using Paint = void (*) (juce::Graphics&, juce::Rectangle<float> area, const Content&);

    /** Draws the picture over the whole component. */
    void draw (juce::Graphics& g, const juce::Component& component, const Content& content, Paint paint)
    {
        const auto hasChanged = drawnContent != content;
        if (hasChanged)
            drawnContent = content;
        cache.draw (g,
                    component,
                    hasChanged,
                    [&] (auto& painter) { paint (painter, component.getLocalBounds().toFloat(), content); });
    }

private:
    PixelCache cache;
    std::optional<Content> drawnContent;
};

} // namespace wrenamp
