#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** How the content is shown in a window of a certain size. */
struct WindowLayout
{
    juce::Point<int> window;
    float scale = 1.0f;
    int contentWidth = 0;       // in design units: pixels divided by the scale
    juce::Point<int> freeSpace; // beside and below the content

    /** Returns whether the aspect ratio leaves margins around the content. Only the desktop sets such sizes. */
    bool hasFreeMargins() const;

    /** Scales the content and moves it to the middle of the window. */
    juce::AffineTransform transform() const;
};

/** The size that the window's content is designed for, and the sizes that the window may have. The content is scaled to
    the window's height; extra width is shared out among the blocks, up to a limit. */
struct WindowShape
{
    int contentWidth; // minimum
    int height;

    static constexpr int margins = 4;   // beside the content, left and right together
    static constexpr int titleBar = 60; // screen height reserved for the title bar and the desktop's own panels

    int frameWidth() const { return contentWidth + margins; }
    int widestContent() const;

    int smallestHeight() const;
    int largestHeight() const;
    double narrowestAspect() const;
    double widestAspect() const;

    using Size = juce::Point<int>;

    WindowLayout layoutIn (Size window) const;

    /** Returns the size of a window that shows the content at the layout's scale and, if possible, its width. */
    Size sizeOf (const WindowLayout&) const;

    /** Returns whether this content fills the layout's window without margins, at the layout's scale and width. */
    bool fills (const WindowLayout& layout) const;

    /** Returns the largest size that fits, title bar included, into a screen area. */
    Size sizeForArea (Size area) const;

    /** Returns the size for a zoom factor, limited to the screen area. Pass an empty area if the screen is unknown. */
    Size zoomed (double factor, int currentContentWidth, Size area) const;
    bool canZoomTo (double factor, Size area) const;

    /** Returns a previous size, adapted to the content's current proportions and to the room on the screen. */
    Size restoredSize (Size before, Size area) const;

private:
    float scaleIn (Size window) const; // the largest at which all of the content fits
    Size reducedToFit (Size area, Size wanted) const;
    int narrowestFor (int windowHeight) const;
    int widestFor (int windowHeight) const;
    int heightForZoom (double factor) const;
};

} // namespace wrenamp
