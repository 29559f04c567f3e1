#pragma once

#include <Eigen/Core>
#include <unsupported/Eigen/FFT>

#include <vector>

namespace nam
{

/** The part of a long impulse response that starts one partition late, so that a whole partition of input can be
    transformed before its answer is due. */
class PartitionedTail
{
public:
    /** The taps from `partition` on; partition is a power of two. */
    PartitionedTail (const float* taps, int count, int partition);

    /** Adds the tail's answer to what is already in the output. */
    void process (const float* input, float* output, int num_frames);

private:
    /** The first half, and the bin in the middle. */
    using Spectrum = Eigen::ArrayXcf;

    void _run_fft_block();

    int _partition;
    int _collected = 0;
    Eigen::FFT<float> _fft;
    std::vector<float> _input;  // the last whole partition and the one being collected
    std::vector<float> _output; // the last transform back; its second half is being played
    std::vector<Spectrum> _partition_spectra;
    std::vector<Spectrum> _input_spectra; // a ring, the latest at _latest
    std::size_t _latest = 0;
    Spectrum _sum;
};

} // namespace nam
