#pragma once

#include "kit/KeyControl.h"

#include <functional>
#include <memory>

namespace wrenamp
{

/** A plain on/off switch, which can be connected to a parameter. */
class ZoneSwitch final : public KeyControl<juce::Component>, public juce::SettableTooltipClient
{
public:
    ZoneSwitch();

    /** Connects the switch to a parameter. From then on, its state follows the parameter. */
    void attach (juce::RangedAudioParameter& newParameter);
    void toggle();

    /** Calls onChange if the state changes. */
    void setOn (bool shouldBeOn);
    bool isOn() const noexcept { return on; }

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void (bool)> onChange;
    juce::Colour colour;

private:
    void moveByKeys (int steps) override;
    juce::RangedAudioParameter* parameter = nullptr;
    bool on = false;
    std::unique_ptr<juce::ParameterAttachment> attachment;
};

} // namespace wrenamp
