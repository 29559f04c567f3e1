#include "kit/StillPicture.h"

#include <cmath>

namespace wrenamp
{
namespace
{

/** Returns the fraction of a screen pixel by which the component is offset. Ignoring it would blur the copy. */
juce::Point<float> cornerInPixel (const juce::Component& component, float scale)
{
    const auto* const window = component.getTopLevelComponent();
    const auto corner = window->getLocalPoint (&component, juce::Point<float>());
    const auto unit = window->getLocalPoint (&component, juce::Point (1.0f, 0.0f)).x - corner.x;
    const auto pixels = corner * (scale / unit);
    return { pixels.x - std::floor (pixels.x), pixels.y - std::floor (pixels.y) };
}

} // namespace

void PixelCache::draw (juce::Graphics& g,
                       const juce::Component& component,
                       bool outdated,
                       const std::function<void (juce::Graphics&)>& paint)
{
    const auto newScale = g.getInternalContext().getPhysicalPixelScaleFactor();
    const auto newOffset = cornerInPixel (component, newScale);
    const auto pixels = [&] (int length)
    { return static_cast<int> (std::ceil (newScale * static_cast<float> (length))) + 1; };
    const auto width = pixels (component.getWidth()), height = pixels (component.getHeight());

    if (outdated || image.getWidth() != width || image.getHeight() != height || scale != newScale
        || offset != newOffset)
    {
        scale = newScale;
        offset = newOffset;
        const auto format = component.isOpaque() && ! isOverlay ? juce::Image::RGB : juce::Image::ARGB;
        image = juce::Image (format, width, height, true);
        juce::Graphics painter (image);
        painter.addTransform (juce::AffineTransform::scale (scale).translated (offset));
        paint (painter);
    }

    // Copy the pixels without interpolation. Rounding errors in the position would otherwise blur the image, and
    // drawing would take four times as long.
    const juce::Graphics::ScopedSaveState restore (g);
    g.setOpacity (1.0f);
    g.setImageResamplingQuality (juce::Graphics::lowResamplingQuality);
    g.drawImageTransformed (image, juce::AffineTransform::translation (-offset).scaled (1.0f / scale));
}

} // namespace wrenamp
