#pragma once

#include "kit/GripEditor.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>

namespace wrenamp
{

/** A number in a pill: dragged up and down, or typed after a double click. */
class NumberField final : public juce::Component, public juce::SettableTooltipClient
{
public:
    struct Target
    {
        juce::RangedAudioParameter* parameter = nullptr; // null: the text is only shown
        juce::String text;
        float perPixel = 1.0f;
    };

    /** The source is asked whenever the field is refreshed or touched. */
    explicit NumberField (std::function<Target()> source);

    /** Draws itself anew where the text is another one: after every change, and once when its owner is ready. */
    void refresh();

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    float plainValue() const;
    void write (float plain);

    const std::function<Target()> target;
    Target held;
    float startValue = 0.0f;
    meterrail::GripTyping typing;
};

} // namespace wrenamp
