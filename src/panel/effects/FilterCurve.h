#pragma once

#include "dsp/SweepTrail.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "panel/effects/FilterResponse.h"

#include <array>
#include <span>

namespace wrenamp
{

class AmpProcessor;

/** The envelope filter's current frequency response, with the previous ones fading out behind it. A bar shows the range
    of the sweep. A label gives the frequency at which the filter rests, and a click on it opens a menu of ranges. */
class FilterCurve final : public juce::Component
{
public:
    explicit FilterCurve (AmpProcessor&);

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    void updateSweep();
    void updateSettings();
    void setHover (bool isOver);
    void openRangeList();

    int chosenRange() const;
    double restingHz (int range) const;
    double sweepEndHz() const;
    juce::Rectangle<float> plot() const;
    juce::Rectangle<float> curveArea() const;
    juce::Rectangle<float> rangeTag() const;
    float xOf (double hz) const;
    juce::Path curveAt (double cutoffHz) const;
    void paintGrid (juce::Graphics&) const;
    void paintSweep (juce::Graphics&) const;
    void paintCurves (juce::Graphics&) const;
    void paintRangeTag (juce::Graphics&) const;

    AmpProcessor& amp;
    ParameterLinks links;
    bool hover = false;

    std::array<dsp::SweepTrail::Point, 64> points {};
    std::span<const dsp::SweepTrail::Point> sweep; // since the display became visible, oldest first
    std::uint32_t written = 0, writtenWhenShown = 0;
    std::uint32_t lastTickMs = 0;
    ShowingTimer timer;
};

} // namespace wrenamp
