#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>

namespace wrenamp
{

/** Shows the compressor's ratio. A click opens a menu of ratios. */
class CompRatioCombo final : public juce::Component, public juce::SettableTooltipClient
{
public:
    CompRatioCombo (juce::RangedAudioParameter& ratio, juce::RangedAudioParameter& power);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void()> onMenu;

private:
    void showRatios();

    juce::RangedAudioParameter& ratio;
    juce::RangedAudioParameter& power;
    juce::ParameterAttachment link;
};

} // namespace wrenamp
