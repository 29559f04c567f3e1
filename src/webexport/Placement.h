#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

class ChannelLever;

// Positions in the window refer to its design size, whatever its current size.

/** Converts an area from the component's coordinates to those of the window. */
juce::Rectangle<float> designArea (const juce::Component&, juce::Rectangle<float> area);

/** Returns the bounds of the component in the window. */
juce::Rectangle<float> designArea (const juce::Component&);

/** Expands an area to whole pixels of a sprite, which has two pixels per unit. */
juce::Rectangle<float> expandedToSpritePixels (juce::Rectangle<float>);

/** Returns the area of a control in its parent, with a margin on the left and right. */
juce::Rectangle<float> regionAround (const juce::Component& control);

/** Returns the area of a key's picture in the lever. */
juce::Rectangle<float> keyArea (const ChannelLever&, int key);

/** Converts an area to pixels of a sprite. */
juce::Rectangle<int> pixelsOf (juce::Rectangle<float>);

} // namespace wrenamp
