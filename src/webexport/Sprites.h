#pragma once

#include "webexport/Json.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Pixels of a sprite for each design unit. */
inline constexpr float spriteScale = 2.0f;

/** The component alone, on a transparent ground. */
juce::Image componentSprite (juce::Component&);

/** A part of a picture, on a transparent ground where it reaches beyond. */
juce::Image cutOut (const juce::Image&, juce::Rectangle<int> area);

/** The picture in the middle of one that is 16 to 9. */
juce::Image onWideCanvas (const juce::Image&);

/** A display text as a part of a file name: small letters, digits and single hyphens. */
juce::String spriteSlug (const juce::String& text);

/** The smallest rectangle with all pixels that can be seen well; empty without any. */
juce::Rectangle<int> inkBox (const juce::Image&);

/** The folder that everything is written to. */
class Bundle
{
public:
    explicit Bundle (const juce::File& destination) : folder (destination) {}

    void writePng (const juce::String& path, const juce::Image&);
    void writeText (const juce::String& path, const juce::String& text);

    /** Into the folder of sprites. Returns the path that the layout file knows it by. */
    juce::String saveSprite (const juce::String& name, const juce::Image&);

    /** Tells whoever waits for the folder that everything is there, or which files could not be written. */
    bool finish();

    const juce::File folder;
    JsonObject inkBoxes; // of the sprites, by their paths

private:
    void check (const juce::File&, bool written);

    juce::StringArray failures; // full paths
};

} // namespace wrenamp
