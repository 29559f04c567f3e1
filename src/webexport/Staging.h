#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <map>

namespace wrenamp
{

/** Gives parameters the values that pictures are taken with, and their own back. What the edition lacks is skipped. */
class Staging
{
public:
    explicit Staging (juce::AudioProcessorValueTreeState& tree) : parameters (tree) {}

    void stage (const juce::String& id, float normalised);
    void stageValue (float plain, const juce::String& id);

    /** Whatever the case of its letters. */
    void stageChoice (const juce::String& id, const juce::String& option);

    /** Every parameter is again as it was before it was staged first. */
    void restore();

private:
    void rememberPrior (const juce::String& id, float normalised) { stagedFrom.emplace (id, normalised); }

    juce::AudioProcessorValueTreeState& parameters;
    std::map<juce::String, float> stagedFrom;
};

/** Holds a parameter at another value for one picture. */
class ShownValue
{
public:
    ShownValue (juce::RangedAudioParameter* parameterToShow, float normalised)
        : parameter (parameterToShow), before (parameter != nullptr ? parameter->getValue() : 0.0f)
    {
        if (parameter != nullptr)
            parameter->setValueNotifyingHost (normalised);
    }

    ~ShownValue()
    {
        if (parameter != nullptr)
            parameter->setValueNotifyingHost (before);
    }

    JUCE_DECLARE_NON_COPYABLE (ShownValue)

private:
    juce::RangedAudioParameter* const parameter;
    const float before;
};

} // namespace wrenamp
