#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** Connects a slider to a parameter. Ends the change gesture if the slider is deleted during a drag. */
class SliderLink final : private juce::Slider::Listener
{
public:
    SliderLink (juce::RangedAudioParameter& parameterToSet, juce::Slider& sliderToLink)
        : parameter (parameterToSet), slider (sliderToLink), attachment (parameter, slider)
    {
        slider.addListener (this);
    }

    ~SliderLink() override
    {
        slider.removeListener (this);
        if (held)
            parameter.endChangeGesture();
    }

private:
    void sliderValueChanged (juce::Slider*) override {}
    void sliderDragStarted (juce::Slider*) override { held = true; }
    void sliderDragEnded (juce::Slider*) override { held = false; }

    juce::RangedAudioParameter& parameter;
    juce::Slider& slider;
    juce::SliderParameterAttachment attachment;
    bool held = false;
};

} // namespace wrenamp
