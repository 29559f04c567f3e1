#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <map>

namespace wrenamp
{

/** Sets parameters for the pictures and restores them afterwards. Ignores parameters that the edition does not have. */
class Staging
{
public:
    explicit Staging (juce::AudioProcessorValueTreeState& tree) : parameters (tree) {}

    /** Sets a parameter to a normalised value from 0 to 1. */
    void stageNormalised (const juce::String& id, float normalised);

    /** Sets a parameter to a value in the parameter's own unit. */
    void stageValue (const juce::String& id, float value);

    /** Selects an option by its text, ignoring case. */
    void stageChoice (const juce::String& id, const juce::String& option);

    /** Restores the values from before the first change. */
    void restore();

private:
    void rememberPrior (const juce::String& id, float normalised) { stagedFrom.emplace (id, normalised); }

    juce::AudioProcessorValueTreeState& parameters;
    std::map<juce::String, float> stagedFrom;
};

/** Sets a parameter to another value for as long as this object exists. */
class TemporaryValue
{
public:
    TemporaryValue (juce::RangedAudioParameter* parameterToChange, float normalised)
        : parameter (parameterToChange), before (parameter != nullptr ? parameter->getValue() : 0.0f)
    {
        if (parameter != nullptr)
            parameter->setValueNotifyingHost (normalised);
    }

    ~TemporaryValue()
    {
        if (parameter != nullptr)
            parameter->setValueNotifyingHost (before);
    }

    JUCE_DECLARE_NON_COPYABLE (TemporaryValue)

private:
    juce::RangedAudioParameter* const parameter;
    const float before;
};

} // namespace wrenamp
