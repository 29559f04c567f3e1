#pragma once

#include <memory>
#include <vector>

namespace mossgate::nam
{

/** Converts a stream of one channel from one sample rate to another, with a latency of 32 input samples. The output
    does not depend on the block size. */
class SincResampler
{
public:
    /** `largestPush` is the largest number of samples in one `push`. */
    void prepare (double inputRate, double outputRate, int largestPush);
    void reset() noexcept;

    void push (const float* samples, int count) noexcept;

    /** Writes as many samples as the input allows, but no more than `maxCount`, and returns their number. */
    int pull (float* samples, int maxCount) noexcept;

private:
    void discard (int count) noexcept;

    std::shared_ptr<const std::vector<float>> kernels;
    std::vector<float> fifo;
    int fill = 0;

    // The read position and its step, in whole samples and a fraction. A single number would be rounded differently
    // with each block size.
    int index = 0;
    double fraction = 0.0;
    int wholeStep = 1;
    double fractionStep = 0.0;
};

} // namespace mossgate::nam
