#pragma once

#include "dsp/SweepTrail.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"

#include <array>
#include <span>

namespace wrenamp
{

class AmpProcessor;

/** Shows the phase of the chorus's LFO as a point on a circle, one for each channel, and the crossover frequency below
    which the sound stays mono. */
class ChorusPicture final : public juce::Component
{
public:
    explicit ChorusPicture (AmpProcessor&);

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    void updateSweep();
    void updateSettings();
    void setHover (bool isOver);
    void openCrossoverList();
    bool isMono() const;
    juce::Rectangle<int> crossoverStrip() const;
    void paintTrail (juce::Graphics&, juce::Point<float> centre, float radius) const;
    void paintDots (juce::Graphics&, juce::Point<float> centre, float radius) const;
    void paintCrossover (juce::Graphics&) const;

    AmpProcessor& amp;
    ParameterLinks links;
    bool hover = false;

    std::array<dsp::SweepTrail::Point, 41> points {};
    std::span<const dsp::SweepTrail::Point> sweep; // oldest first
    std::uint32_t written = 0;
    ShowingTimer timer;
};

} // namespace wrenamp
