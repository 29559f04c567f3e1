#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <cmath>

namespace wrenamp::dsp
{

/** The largest magnitude of the samples. */
inline float peakOf (const float* samples, int numSamples) noexcept
{
    const auto range = juce::FloatVectorOperations::findMinAndMax (samples, numSamples);
    return std::max (std::abs (range.getStart()), std::abs (range.getEnd()));
}

} // namespace wrenamp::dsp
