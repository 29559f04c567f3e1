#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

class GateLearner;

/** An overlay on the faceplate that plots the input level while the gate's threshold is learnt, and then shows the
    result for a moment. */
class LearnOverlay final : public juce::Component, private juce::Timer
{
public:
    LearnOverlay();

    /** Shows the overlay. The learner has to outlive it. */
    void begin (const GateLearner&);
    void showStatus (const juce::String& text);

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
    void paintHistory (juce::Graphics&, juce::Rectangle<float> plot) const;

    const GateLearner* learner = nullptr;
    juce::String status; // empty while learning
    int countdown = 0;
};

} // namespace wrenamp
