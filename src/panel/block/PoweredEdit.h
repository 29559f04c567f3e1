#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** The mouse movement in pixels that makes a press a drag. */
inline constexpr int dragThresholdPixels = 4;

/** A change gesture that sets a value and switches its stage on. It lasts as long as this object. */
class PoweredEdit final
{
public:
    PoweredEdit (juce::RangedAudioParameter& valueToEdit, juce::RangedAudioParameter* powerSwitch)
        : value (valueToEdit), power (powerSwitch)
    {
        value.beginChangeGesture();
        if (power != nullptr)
            power->beginChangeGesture();
    }

    ~PoweredEdit()
    {
        value.endChangeGesture();
        if (power != nullptr)
            power->endChangeGesture();
    }

    void write (float plain) const
    {
        change (value, value.convertTo0to1 (plain));
        setPower (true);
    }

    void setPower (bool on) const
    {
        if (power != nullptr)
            change (*power, on ? 1.0f : 0.0f);
    }

private:
    static void change (juce::RangedAudioParameter& parameter, float normalised)
    {
        if (! juce::approximatelyEqual (parameter.getValue(), normalised))
            parameter.setValueNotifyingHost (normalised);
    }

    juce::RangedAudioParameter& value;
    juce::RangedAudioParameter* const power;

    JUCE_DECLARE_NON_COPYABLE (PoweredEdit)
};

} // namespace wrenamp
