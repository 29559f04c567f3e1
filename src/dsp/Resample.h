#pragma once

#include <vector>

namespace wrenamp::dsp
{

struct ResampleQuality
{
    int halfWidth = 32; // samples that are heard on each side
    double kaiserBeta = 8.0;
    double cutoff = 0.95; // of half the lower rate
};

/** Converts a whole recording between any two rates. Takes its time: for impulse responses, not for live sound. The
    result is empty when there is nothing to convert or it would be longer than 2^24 samples.
*/
std::vector<float>
resample (const float* input, int count, double fromRate, double toRate, const ResampleQuality& quality = {});

} // namespace wrenamp::dsp
