#pragma once

#include "kit/KeyControl.h"

#include <functional>
#include <memory>

namespace wrenamp
{

/** A plain on/off pill, on its own or bound to a parameter. */
class ZoneSwitch final : public KeyControl<juce::Component>, public juce::SettableTooltipClient
{
public:
    ZoneSwitch();

    /** From now on the state follows the parameter, and a click writes only the parameter. */
    void attach (juce::RangedAudioParameter& newParameter);
    void toggle();

    /** Calls onChange when the state differs. */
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
