#pragma once

#include "kit/Knob.h"
#include "kit/SliderLink.h"
#include "panel/scope/EqBands.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>
#include <vector>

namespace wrenamp
{

/** The equaliser's knobs side by side. A band's frequency control stands beside its gain knob, under one caption. */
class EqBandRow final : public juce::Component
{
public:
    explicit EqBandRow (juce::AudioProcessorValueTreeState&);

    void setBands (std::vector<EqBand>);
    const std::vector<EqBand>& getBands() const noexcept { return bands; }
    Knob& getKnob (std::size_t band) { return *knobs.at (band); }

    /** Disables and dims the knobs while they have no effect. */
    void setIdle (bool);

    void resized() override;
    void paint (juce::Graphics&) override;

private:
    bool setsFrequency (std::size_t band) const; // of the previous band
    bool hasFrequencyKnob (std::size_t band) const { return band + 1 < bands.size() && setsFrequency (band + 1); }
    std::unique_ptr<Knob> makeKnob (std::size_t band);

    juce::AudioProcessorValueTreeState& parameters;
    std::vector<EqBand> bands;
    std::vector<std::unique_ptr<Knob>> knobs;
    std::vector<std::unique_ptr<SliderLink>> links;
    int slotWidth = 0; // for each control
    bool idle = false;
};

} // namespace wrenamp
