#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

class GateLearner;

/** Floats over the faceplate and shows what the gate's learner hears, then for a moment how it ended. */
class LearnOverlay final : public juce::Component, private juce::Timer
{
public:
    LearnOverlay();

    /** Shows itself. The learner outlives the picture. */
    void begin (const GateLearner&);
    void showStatus (const juce::String& text);

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
    void paintHistory (juce::Graphics&, juce::Rectangle<float> plot) const;

    const GateLearner* learner = nullptr;
    juce::String status; // empty while it learns
    int countdown = 0;
};

} // namespace wrenamp
