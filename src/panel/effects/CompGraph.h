#pragma once

#include "panel/block/PoweredEdit.h"
#include "panel/effects/CompHistory.h"

#include <functional>
#include <optional>

namespace wrenamp
{

/** A scrolling graph of the compressor's input, wet and output levels and its gain. A drag sets the threshold. */
class CompGraph final : public juce::Component
{
public:
    CompGraph (const CompHistory& history, juce::RangedAudioParameter& threshold, juce::RangedAudioParameter& power);

    /** Returns the area of the levels, 0 to -48 dB, in a graph with these bounds. */
    static juce::Rectangle<int> levelArea (juce::Rectangle<int> graph);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

    std::function<void()> onMenu;

private:
    float thresholdDb() const;
    void paintTraces (juce::Graphics&, juce::Rectangle<float> strip, juce::Rectangle<float> levels) const;
    void paintReading (juce::Graphics&, juce::Rectangle<float> strip) const;

    const CompHistory& history;
    juce::RangedAudioParameter& threshold;
    juce::RangedAudioParameter& power;
    juce::ParameterAttachment thresholdLink;
    std::optional<PoweredEdit> drag;
    float grabOffset = 0.0f;
};

} // namespace wrenamp
