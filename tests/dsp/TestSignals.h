#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <random>
#include <vector>

namespace wrenamp::dsp
{

/** Evenly distributed between -1 and 1; the same for the same seed. */
inline std::vector<float> noise (int length, unsigned int seed)
{
    std::mt19937 random (seed);
    std::uniform_real_distribution<float> sample (-1.0f, 1.0f);
    std::vector<float> result (static_cast<size_t> (length));
    for (auto& s : result)
        s = sample (random);
    return result;
}

/** RMS level from sample `from` up to `to`, or to the end. */
inline double rms (const std::vector<float>& samples, int from, int to = -1)
{
    const auto end = to < 0 ? samples.size() : static_cast<size_t> (to);
    auto sum = 0.0;
    for (auto i = static_cast<size_t> (from); i < end; ++i)
        sum += static_cast<double> (samples[i]) * samples[i];
    return std::sqrt (sum / static_cast<double> (end - static_cast<size_t> (from)));
}

/** The position of the first sample that is not 0. */
inline std::ptrdiff_t firstSound (const std::vector<float>& samples)
{
    return std::find_if (samples.begin(), samples.end(), [] (float x) { return x != 0.0f; }) - samples.begin();
}

/** The largest difference between two neighbouring samples. A click raises it. */
inline float steepestStep (const std::vector<float>& samples)
{
    auto steepest = 0.0f;
    for (size_t i = 1; i < samples.size(); ++i)
        steepest = std::max (steepest, std::abs (samples[i] - samples[i - 1]));
    return steepest;
}

} // namespace wrenamp::dsp
