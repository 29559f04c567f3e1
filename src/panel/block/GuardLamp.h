#pragma once

#include "kit/ShowingTimer.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <functional>

namespace wrenamp
{

/** The lamp below a rail. It glows with a level and shows the rail's value. A dot appears while `hitFlag` is set. A
    click clears the flag. */
class GuardLamp final : public juce::Component
{
public:
    GuardLamp (juce::RangedAudioParameter& power, std::function<float()> level, std::atomic<bool>& hitFlag);

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

    /** Sets the text of the rail's value. */
    void setText (const juce::String&);

    std::function<void (juce::Point<int>)> onMenu; // with screen coordinates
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
