#pragma once

#include "panel/editor/AspectRange.h"
#include "panel/editor/WindowShape.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <cmath>

namespace wrenamp
{

/** Chooses the size of the editor, which JUCE's window follows. The desktop and the player's pointer may set any other
    size; the content is then scaled to it. */
class WindowSizer
{
public:
    explicit WindowSizer (juce::AudioProcessorEditor& editorToSize) : editor (editorToSize) {}

    /** Sets the first size. Call at the end of the editor's constructor. */
    void open (const WindowShape& content);

    /** Call when the content needs more or less room. The window keeps its size if the new content fills it too. */
    void contentChanged (const WindowShape& content);

    /** Resizes the editor to the content at the current scale. */
    void fitToContent (const WindowShape& content);

    /** Toggles between filling the screen and the previous size. */
    void fitToScreen();

    void zoomTo (double factor);
    bool canZoomTo (double factor) const { return shape.canZoomTo (factor, roomOnScreen()); }
    bool isZoomedTo (double factor) const { return std::abs (factor - layout.scale) * shape.height < 3.0; }

    // Call from the editor's functions of the same name
    void resized();
    void moved();

    // Valid after resized()
    const WindowLayout& getLayout() const noexcept { return layout; }
    bool isScreenFilled() const noexcept { return fillsScreen; }

    /** Returns how far the window is to the right of the position for the next start. It opens without zoom and spare
        width: if it opened where it is now, it would move further to the left with each session. */
    int getShift() const noexcept { return shift; }

    juce::Rectangle<int> screenArea; // for tests: replaces the display's area when not empty

private:
    using Size = juce::Point<int>;

    juce::Rectangle<int> availableArea() const;
    Size frameSize() const;        // what the window needs in addition to the editor
    Size roomOnScreen() const;     // for the editor and a usual title bar
    Size fullSize() const;         // of the editor when it fills the screen
    bool isFittedToScreen() const; // also if a desktop panel keeps it a little smaller

    void setShape (const WindowShape&);
    void setSize (Size, juce::Point<int> windowPosition);
    void setSizeOnScreen (Size); // and moves the window back onto the screen
    void setSizeInMiddle (Size); // and centres the window
    void fillScreen() { setSizeInMiddle (fullSize()); }
    void desktopHasResized (const WindowLayout& before);

    juce::AudioProcessorEditor& editor;
    AspectRange aspectRange;
    WindowShape shape {};
    WindowLayout layout;
    bool isOwnSize = false; // true during setSize(): all other sizes are set by the desktop

    int shift = 0;

    juce::Rectangle<int> restoreBounds; // from before the editor filled the screen
    bool fillsScreen = false;           // the result of isFittedToScreen() at the last resized()

    // The size that the desktop set when it maximised or tiled the window, and the size from before
    Size tiledSize, normalSize;
};

} // namespace wrenamp
