#pragma once

#include <juce_graphics/juce_graphics.h>

namespace mossgate::rigplayer
{
class RigPlayer;
}

namespace wrenamp
{

/** The text in the title row with the loudness that the capture is tagged with. It is shortened, and in the end left
    out, where there is no room. A capture without the tag plays at its own level, and the text warns of that. */
class LoudnessTag
{
public:
    /** Reads the capture that has the larger share of the sound. Returns whether the reading has changed. */
    [[nodiscard]] bool read (const mossgate::rigplayer::RigPlayer&);

    /** The text ends at the right edge of the area. */
    void place (juce::Rectangle<float> freeArea);

    void paint (juce::Graphics&) const;

    juce::Rectangle<float> getBounds() const noexcept { return bounds; }

    /** Returns the full warning while only its shortest form is visible, else an empty text. */
    juce::String getTooltip() const;

private:
    struct Reading
    {
        bool plays = false; // there is a capture
        bool tagged = false;
        bool ofTwo = false; // two captures are mixed
        double loudnessDb = 0.0;

        bool operator== (const Reading&) const = default;
    };

    /** Returns the possible texts, longest first. */
    juce::StringArray wordings() const;
    void chooseText();

    Reading reading;
    juce::Rectangle<float> area, bounds;
    juce::String text;
};

} // namespace wrenamp
