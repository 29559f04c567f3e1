#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

class ChannelLever;

// Where things stand in the window at its design size, whatever size it has.

/** An area of the component, or all of it. */
juce::Rectangle<float> designArea (const juce::Component&, juce::Rectangle<float> area);
juce::Rectangle<float> designArea (const juce::Component&);

/** Grown to whole pixels of a sprite. */
juce::Rectangle<float> onHalfUnits (juce::Rectangle<float>);

/** What a control covers in its parent, with room for it to grow a little. */
juce::Rectangle<float> regionAround (const juce::Component& control);

/** What the picture of a lever's key covers in the lever. */
juce::Rectangle<float> keyArea (const ChannelLever&, int key);

/** The pixels of a sprite that show an area. */
juce::Rectangle<int> pixelsOf (juce::Rectangle<float>);

} // namespace wrenamp
