#pragma once

#include "kit/GripEditor.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>

namespace wrenamp
{

/** A number that is changed by dragging it up or down, or by typing after a double click. */
class NumberField final : public juce::Component, public juce::SettableTooltipClient
{
public:
    struct Target
    {
        juce::RangedAudioParameter* parameter = nullptr; // if nullptr, the text can't be changed
        juce::String text;
        float perPixel = 1.0f; // change of the value for each pixel of a drag
    };

    /** `source` is called by refresh() and for each mouse press. */
    explicit NumberField (std::function<Target()> source);

    /** Updates the text. Call after every change, and once at the end of the owner's constructor. */
    void refresh();

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    float plainValue() const;
    void setPlainValue (float plain);

    const std::function<Target()> target;
    Target pressedTarget;
    float startValue = 0.0f;
    meterrail::GripEditor textField;
};

} // namespace wrenamp
