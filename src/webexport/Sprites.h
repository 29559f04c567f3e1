#pragma once

#include "webexport/Json.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Pixels of a sprite per unit of the window's design size. */
inline constexpr float spriteScale = 2.0f;

/** Paints a component on a transparent background. */
juce::Image componentSprite (juce::Component&);

/** Returns a part of a picture. Areas outside the picture are transparent. */
juce::Image cutOut (const juce::Image&, juce::Rectangle<int> area);

/** Centres a picture on a canvas with an aspect ratio of 16:9. */
juce::Image onWideCanvas (const juce::Image&);

/** Converts a text for use in file names: lower-case letters, digits and single hyphens. */
juce::String spriteSlug (const juce::String& text);

/** Returns the bounding box of all pixels that are more than half opaque. Empty if there are none. */
juce::Rectangle<int> inkBox (const juce::Image&);

/** Writes the exported files to a folder. */
class Bundle
{
public:
    explicit Bundle (const juce::File& destination) : folder (destination) {}

    void writePng (const juce::String& path, const juce::Image&);
    void writeText (const juce::String& path, const juce::String& text);

    /** Saves a picture as a sprite. Returns its path for the layout file. */
    juce::String saveSprite (const juce::String& name, const juce::Image&);

    /** Returns whether all files were written. If so, writes "done.txt", or else prints the files that failed. */
    bool finish();

    const juce::File folder;
    JsonObject inkBoxes; // bounding boxes of the sprites, by path

private:
    void check (const juce::File&, bool written);

    juce::StringArray failures; // full paths
};

} // namespace wrenamp
