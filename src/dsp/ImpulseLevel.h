#pragma once

#include "dsp/RealFft.h"

namespace wrenamp::dsp
{

/** Measures how loud a response makes an instrument, so that all responses can play equally loud. */
class ImpulseLevel
{
public:
    enum class Weighting
    {
        guitar,
        bass
    };

    /** The factor that brings the first second of the response to the standard level, by 30 dB up or down at most. 1
       for silence. */
    [[nodiscard]] double gainFor (const float* samples, int length, double sampleRate, Weighting weighting);

private:
    RealFft fft; // kept, since a knob that moves asks again and again
    AlignedVector<float> padded, spectrum;
};

} // namespace wrenamp::dsp
