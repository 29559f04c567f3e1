#pragma once

#include "engine/OctaveFeed.h"
#include "kit/ShowingTimer.h"
#include "panel/effects/OctaveWindow.h"

#include <span>

namespace wrenamp
{

class AmpProcessor;

/** An oscilloscope of the played signal and the added octave, triggered so that a held note stands still. Shows the
    names of both notes. */
class OctaveScope final : public juce::Component
{
public:
    explicit OctaveScope (AmpProcessor&);

    void paint (juce::Graphics&) override;

private:
    using Trace = OctaveFeed::Ring::Trace;

    void refresh();
    float peakInWindow() const;
    void paintNotes (juce::Graphics&, juce::Rectangle<float> strip) const;
    void paintSignals (juce::Graphics&, juce::Rectangle<float> plot) const;

    AmpProcessor& amp;
    Trace playedTrace {}, addedTrace {};
    std::span<const float> played, added; // the parts of the traces that have been written
    std::uint64_t written = 0;
    bool tracking = false;

    OctaveWindow window;
    double lastTrackedLength;   // of the last window with a pitch
    float displayPeak = 0.001f; // level that fills the height
    ShowingTimer timer;
};

} // namespace wrenamp
