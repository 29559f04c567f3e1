#pragma once

#include <juce_graphics/juce_graphics.h>

namespace mossgate::rigplayer
{
class RigPlayer;
}

namespace wrenamp
{

/** Tells in the title row how loud the capture says it is, in as many words as there is room for, or not at all. A
   capture that says nothing plays at its own level, which deserves a warning. */
class LoudnessTag
{
public:
    /** Looks at the capture that the dial is nearer to. True when there is something else to say. */
    [[nodiscard]] bool read (const mossgate::rigplayer::RigPlayer&);

    /** The text ends at the right edge of the area. */
    void place (juce::Rectangle<float> freeArea);

    void paint (juce::Graphics&) const;

    juce::Rectangle<float> getBounds() const noexcept { return bounds; }

    /** What the shortest form leaves out; empty for the others. */
    juce::String getTooltip() const;

private:
    struct Reading
    {
        bool plays = false; // a capture at all
        bool tagged = false;
        bool ofTwo = false; // that sound together
        double loudnessDb = 0.0;

        bool operator== (const Reading&) const = default;
    };

    /** Ever shorter. */
    juce::StringArray wordings() const;
    void chooseText();

    Reading reading;
    juce::Rectangle<float> area, bounds;
    juce::String text;
};

} // namespace wrenamp
