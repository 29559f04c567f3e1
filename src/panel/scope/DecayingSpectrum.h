#pragma once

#include "dsp/RealFft.h"
#include "panel/scope/SignalTraces.h"

namespace wrenamp
{

/** The spectrum in the tone view while live spectra are switched off. It rises at once and falls slowly. */
class DecayingSpectrum
{
public:
    DecayingSpectrum();

    /** Reads the latest samples. Returns whether the picture has changed. */
    bool update (const TransferScope&);

    void paint (juce::Graphics&, juce::Rectangle<float> area, double sampleRate) const;

private:
    SignalTraces traces;
    dsp::RealFft fft;
    std::vector<float> window, transformed;
    std::vector<float> levels; // in dB by bin
};

} // namespace wrenamp
