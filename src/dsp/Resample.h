#pragma once

#include <vector>

namespace wrenamp::dsp
{

struct ResampleQuality
{
    int halfWidth = 32; // input samples on each side that the filter uses
    double kaiserBeta = 8.0;
    double cutoff = 0.95; // relative to the Nyquist frequency of the lower rate
};

/** Converts a recording to another sample rate. Slow: for impulse responses, not for live audio. Returns an empty
    vector when an argument is invalid or the result would be longer than 2^24 samples. */
std::vector<float>
resample (const float* input, int count, double fromRate, double toRate, const ResampleQuality& quality = {});

} // namespace wrenamp::dsp
