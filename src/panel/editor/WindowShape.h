#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** The size that the window's content is designed for, and the sizes that the window may have. The content grows with
    the window's height; extra width is shared out among the blocks, up to a limit. */
struct WindowShape
{
    int contentWidth; // the narrowest
    int height;

    static constexpr int margins = 4;   // what the window has beside its content, left and right together
    static constexpr int titleBar = 60; // and whatever else a desktop keeps for itself above and below it

    int frameWidth() const { return contentWidth + margins; }
    int widestContent() const;

    int smallestHeight() const;
    int largestHeight() const;
    double narrowestAspect() const;
    double widestAspect() const;

    using Size = juce::Point<int>;

    /** How much the content is magnified in a window of any size: as far as all of it can be seen. */
    float scaleIn (Size window) const;

    /** As large as an area of the screen allows, beside the window's title bar. */
    Size sizeForArea (Size area) const;

    /** A magnified window, smaller where the screen has no room for it. An empty area stands for an unknown screen. */
    Size zoomed (double factor, int shownContentWidth, Size area) const;
    bool canZoomTo (double factor, Size area) const;

    /** A former size, wider or narrower as far as the content by now needs it, smaller where the screen has no room. */
    Size sizeAgain (Size before, Size area) const;

private:
    Size within (Size area, Size wanted) const;
    int narrowestFor (int windowHeight) const;
    int widestFor (int windowHeight) const;
    int heightForZoom (double factor) const;
};

} // namespace wrenamp
