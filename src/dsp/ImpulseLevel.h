#pragma once

#include "dsp/RealFft.h"

namespace wrenamp::dsp
{

/** Measures the loudness of an impulse response for a guitar or a bass, so that all responses can be equally loud. */
class ImpulseLevel
{
public:
    enum class Weighting
    {
        guitar,
        bass
    };

    /** Returns the gain that brings the first second of the response to the standard level, limited to 30 dB up or
        down. Returns 1 for silence. */
    [[nodiscard]] double gainFor (const float* samples, int length, double sampleRate, Weighting weighting);

private:
    RealFft fft; // reused: a moving knob causes many measurements
    AlignedVector<float> padded, spectrum;
};

} // namespace wrenamp::dsp
