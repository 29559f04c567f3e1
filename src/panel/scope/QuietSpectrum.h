#pragma once

#include "dsp/RealFft.h"
#include "panel/scope/SignalTraces.h"

namespace wrenamp
{

/** The spectrum behind the tone view of players who want none to dance: rising at once and falling slowly. */
class QuietSpectrum
{
public:
    QuietSpectrum();

    /** True when there is something new to see. */
    bool update (const TransferScope&);

    void paint (juce::Graphics&, juce::Rectangle<float> area, double sampleRate) const;

private:
    SignalTraces traces;
    dsp::RealFft fft;
    std::vector<float> window, transformed;
    std::vector<float> levels; // in dB by bin
};

} // namespace wrenamp
