#pragma once

#include "kit/ShowingTimer.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <functional>

namespace wrenamp
{

/** The lamp under a rail: it glows with a level, reads the rail's value, and a dot marks a hit until it is clicked. */
class GuardLamp final : public juce::Component
{
public:
    GuardLamp (juce::RangedAudioParameter& power, std::function<float()> level, std::atomic<bool>& hitFlag);

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

    /** What the rail reads. */
    void setText (const juce::String&);

    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen
    std::function<void()> onValueClick;

private:
    void refresh();
    juce::Rectangle<int> textArea() const;

    juce::RangedAudioParameter& power;
    const std::function<float()> level;
    std::atomic<bool>& hitFlag;

    float shownLevel = 0.0f;
    bool shownHit = false;
    bool shownOn = true;
    ShowingTimer timer { *this, 20, [this] { refresh(); } };
};

} // namespace wrenamp
