#pragma once

#include "kit/SliderLink.h"

#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

namespace wrenamp
{

/** Changes a parameter as one gesture, to a value from 0 to 1. */
void setAsGesture (juce::RangedAudioParameter&, float normalised);

/** A panel's way to the parameters. Controls stay tied to them for as long as it lives: declare it after them. */
class ParameterLinks
{
public:
    explicit ParameterLinks (juce::AudioProcessorValueTreeState& tree) : parameters (tree) {}

    bool has (juce::StringRef id) const { return parameters.getParameter (id) != nullptr; }

    /** A parameter that the edition has. */
    juce::RangedAudioParameter& operator[] (juce::StringRef id) const;

    /** The plain value. */
    float value (juce::StringRef id, float missing = 0.0f) const;
    bool isOn (juce::StringRef id, bool missing = false) const { return value (id, missing ? 1.0f : 0.0f) > 0.5f; }

    /** Writes a plain value as one gesture; nothing happens to what the edition lacks. */
    void set (juce::StringRef id, float plain) const;

    /** Back to its default, likewise. */
    void reset (juce::StringRef id) const;

    void link (juce::Slider& slider, juce::StringRef id);

    /** Calls after every change of one of them, whoever made it. What the edition lacks never changes. */
    void follow (std::initializer_list<const char*> ids, const std::function<void()>& changed);

private:
    juce::AudioProcessorValueTreeState& parameters;
    std::vector<std::unique_ptr<SliderLink>> sliders;
    std::vector<std::unique_ptr<juce::ParameterAttachment>> followed;
};

} // namespace wrenamp
