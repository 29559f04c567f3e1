#include "kit/Pill.h"

namespace wrenamp
{

void fillPill (juce::Graphics& g, juce::Rectangle<float> track, juce::Colour tint, bool on)
{
    const juce::Colour dark (0xff26262f);
    g.setColour (on ? dark.overlaidWith (tint.withAlpha (0.5f)) : dark);
    g.fillRoundedRectangle (track, track.getHeight() / 2.0f);
}

void drawPillThumb (juce::Graphics& g, juce::Point<float> centre, float diameter, bool on)
{
    g.setColour (on ? juce::Colours::white : juce::Colour (0xff8a8a96));
    g.fillEllipse (juce::Rectangle<float> (diameter, diameter).withCentre (centre));
}

} // namespace wrenamp
