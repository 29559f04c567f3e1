#pragma once

#include <random>
#include <vector>

namespace wrenamp::dsp
{

/** Evenly distributed between -amplitude and amplitude; the same for the same seed. */
inline std::vector<float> noise (int length, unsigned int seed, float amplitude = 1.0f)
{
    std::mt19937 random (seed);
    std::uniform_real_distribution<float> sample (-amplitude, amplitude);
    std::vector<float> result (static_cast<size_t> (length));
    for (auto& s : result)
        s = sample (random);
    return result;
}

} // namespace wrenamp::dsp
