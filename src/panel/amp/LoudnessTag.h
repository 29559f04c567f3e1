#pragma once

#include <juce_graphics/juce_graphics.h>

namespace mossgate::rigplayer
{
class RigPlayer;
}

namespace wrenamp
{

/** The text in the title row with the loudness that the capture is tagged with. If there is not enough room, the text
    is shortened or left out. A capture without the tag plays at its own level, and the text warns of that. */
class LoudnessTag
{
public:
    /** Reads the tag of the capture with the larger weight in the mix. Returns whether the reading has changed. */
    [[nodiscard]] bool read (const mossgate::rigplayer::RigPlayer&);

    /** Sets the area for the text, which ends at the right edge. */
    void setArea (juce::Rectangle<float>);

    void paint (juce::Graphics&) const;

    juce::Rectangle<float> getBounds() const noexcept { return bounds; }

    /** Returns the full warning while only its shortest form is visible, else an empty text. */
    juce::String getTooltip() const;

private:
    struct Reading
    {
        bool hasCapture = false;
        bool tagged = false;
        bool ofTwo = false; // two captures are mixed
        double loudnessDb = 0.0;

        bool operator== (const Reading&) const = default;
    };

    /** Returns the possible texts, longest first. */
    juce::StringArray possibleTexts() const;
    void chooseText();

    Reading reading;
    juce::Rectangle<float> area, bounds;
    juce::String text;
};

} // namespace wrenamp
