#pragma once

#include "kit/Knob.h"
#include "kit/SliderLink.h"
#include "panel/scope/EqBands.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>
#include <vector>

namespace wrenamp
{

/** The equaliser's knobs side by side. A control that moves the frequency of another one stands beside it, under one
    name. */
class EqBandRow final : public juce::Component
{
public:
    explicit EqBandRow (juce::AudioProcessorValueTreeState&);

    void setBands (std::vector<EqBand>);
    const std::vector<EqBand>& getBands() const noexcept { return bands; }
    Knob& getKnob (std::size_t band) { return *knobs.at (band); }

    /** Greyed and out of reach, because turning them would change nothing. */
    void setIdle (bool);

    void resized() override;
    void paint (juce::Graphics&) override;

private:
    bool isFrequency (std::size_t band) const;
    bool hasFrequency (std::size_t band) const { return band + 1 < bands.size() && isFrequency (band + 1); }
    std::unique_ptr<Knob> makeKnob (std::size_t band);

    juce::AudioProcessorValueTreeState& parameters;
    std::vector<EqBand> bands;
    std::vector<std::unique_ptr<Knob>> knobs;
    std::vector<std::unique_ptr<SliderLink>> links;
    int slotWidth = 0; // what each control has of the row
    bool idle = false;
};

} // namespace wrenamp
