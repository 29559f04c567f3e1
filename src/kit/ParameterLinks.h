#pragma once

#include "kit/SliderLink.h"

#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

namespace wrenamp
{

/** Sets a parameter to a normalised value, as one gesture. */
void setAsGesture (juce::RangedAudioParameter&, float normalised);

/** Connects a panel to the parameters. Declare it after the panel's controls, so that it is destroyed before them. */
class ParameterLinks
{
public:
    explicit ParameterLinks (juce::AudioProcessorValueTreeState& tree) : parameters (tree) {}

    bool has (juce::StringRef id) const { return parameters.getParameter (id) != nullptr; }

    /** The edition must have the parameter. */
    juce::RangedAudioParameter& operator[] (juce::StringRef id) const;

    /** Returns the value in the parameter's own range, or `missing` if the edition lacks the parameter. */
    float value (juce::StringRef id, float missing = 0.0f) const;
    bool isOn (juce::StringRef id, bool missing = false) const { return value (id, missing ? 1.0f : 0.0f) > 0.5f; }

    /** Sets a value in the parameter's own range, as one gesture. Does nothing if the edition lacks the parameter. */
    void set (juce::StringRef id, float plain) const;

    /** Resets a parameter to its default, as one gesture. Does nothing if the edition lacks it. */
    void reset (juce::StringRef id) const;

    void link (juce::Slider& slider, juce::StringRef id);

    /** Calls `changed` after each change of one of the parameters. Ignores those that the edition lacks. */
    void follow (std::initializer_list<const char*> ids, const std::function<void()>& changed);

private:
    juce::AudioProcessorValueTreeState& parameters;
    std::vector<std::unique_ptr<SliderLink>> sliders;
    std::vector<std::unique_ptr<juce::ParameterAttachment>> followed;
};

} // namespace wrenamp
