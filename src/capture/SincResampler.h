#pragma once

#include <memory>
#include <vector>

namespace mossgate::nam
{

/** Streams one channel from one sample rate to another, 32 input samples late. Sounds the same however the stream is
   cut into blocks.
*/
class SincResampler
{
public:
    /** `largestPush` is the most samples that one push will bring. */
    void prepare (double inputRate, double outputRate, int largestPush);
    void reset() noexcept;

    void push (const float* samples, int count) noexcept;

    /** Gives as many samples as the input allows, `most` at most, and returns their number. */
    int pull (float* samples, int most) noexcept;

private:
    void discard (int count) noexcept;

    std::shared_ptr<const std::vector<float>> kernels;
    std::vector<float> fifo;
    int fill = 0;

    // Whole samples and the rest are counted apart: a single number would be rounded differently with each block size.
    int index = 0;
    double fraction = 0.0;
    int wholeStep = 1;
    double fractionStep = 0.0;
};

} // namespace mossgate::nam
