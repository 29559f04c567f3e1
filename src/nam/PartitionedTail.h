#pragma once

#include <Eigen/Core>
#include <unsupported/Eigen/FFT>

#include <vector>

namespace nam
{

/** FFT convolution with the later part of a long impulse response. That part starts one partition after the beginning,
    so there is time to collect a whole partition of input without adding latency. */
class PartitionedTail
{
public:
    /** `taps` starts with tap number `partition` of the response. `partition` is a power of two. */
    PartitionedTail (const float* taps, int count, int partition);

    /** Adds the result to `output`. */
    void process (const float* input, float* output, int num_frames);

private:
    /** The bins from DC to Nyquist. */
    using Spectrum = Eigen::ArrayXcf;

    void _run_fft_block();

    int _partition;
    int _collected = 0;
    Eigen::FFT<float> _fft;
    std::vector<float> _input;  // the previous partition, then the one being collected
    std::vector<float> _output; // result of the last inverse FFT; its second half is the current output
    std::vector<Spectrum> _partition_spectra;
    std::vector<Spectrum> _input_spectra; // ring buffer, the newest at _latest
    std::size_t _latest = 0;
    Spectrum _sum;
};

} // namespace nam
