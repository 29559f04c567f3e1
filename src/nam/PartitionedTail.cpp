#include "nam/PartitionedTail.h"

#include <algorithm>

namespace nam
{

PartitionedTail::PartitionedTail (const float* taps, int count, int partition)
    : _partition (partition),
      _fft (Eigen::FFT<float>::impl_type(), Eigen::FFT<float>::HalfSpectrum),
      _input (Eigen::VectorXf::Zero (2 * partition)),
      _output (_input),
      _sum (Eigen::VectorXcf::Zero (partition + 1))
{
    for (int first = 0; first < count; first += partition)
    {
        Eigen::VectorXf padded = Eigen::VectorXf::Zero (2 * partition);
        std::copy_n (taps + first, std::min (partition, count - first), padded.data());
        _fft.fwd (_partition_spectra.emplace_back (partition + 1).data(), padded.data(), padded.size());
    }
    _input_spectra.assign (_partition_spectra.size(), _sum);

    // The library plans a transform when it first runs; later that would be on the audio thread.
    _fft.inv (_output.data(), _sum.data(), _output.size());
}

void PartitionedTail::process (const float* input, float* output, int num_frames)
{
    for (int done = 0; done < num_frames;)
    {
        const auto count = std::min (num_frames - done, _partition - _collected);
        std::copy_n (input + done, count, _input.data() + _partition + _collected);
        for (int i = 0; i < count; ++i)
            output[done + i] += _output[_partition + _collected + i];

        done += count;
        _collected += count;
        if (_collected == _partition)
            _run_fft_block();
    }
}

void PartitionedTail::_run_fft_block()
{
    const auto size = _input_spectra.size();
    _latest = (_latest + size - 1) % size;
    _fft.fwd (_input_spectra[_latest].data(), _input.data(), _input.size());

    _sum.setZero();
    for (std::size_t age = 0; age < size; ++age)
        _sum.array() += _partition_spectra[age].array() * _input_spectra[(_latest + age) % size].array();

    _fft.inv (_output.data(), _sum.data(), _output.size());
    _input.head (_partition) = _input.tail (_partition);
    _collected = 0;
}

} // namespace nam
