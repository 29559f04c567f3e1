#include "nam/PartitionedTail.h"

#include <algorithm>

namespace nam
{

namespace
{

void addProduct (const Spectrum& a, const Spectrum& b, Spectrum& sum)
{
    for (std::size_t i = 0; i < sum.re.size(); ++i)
    {
        sum.re[i] += a.re[i] * b.re[i] - a.im[i] * b.im[i];
        sum.im[i] += a.re[i] * b.im[i] + a.im[i] * b.re[i];
    }
}

} // namespace

PartitionedTail::PartitionedTail (const float* taps, int count, int partition)
    : _partition (partition),
      _transform (2 * partition),
      _input (2 * static_cast<std::size_t> (partition)),
      _output (_input),
      _sum (partition + 1)
{
    for (int first = 0; first < count; first += partition)
    {
        std::vector<float> padded (_input.size());
        std::copy_n (taps + first, std::min (partition, count - first), padded.begin());
        _transform.forward (padded.data(), _partition_spectra.emplace_back (partition + 1));
    }
    _input_spectra.assign (_partition_spectra.size(), _sum);
}

void PartitionedTail::process (const float* input, float* output, int num_frames)
{
    for (int done = 0; done < num_frames;)
    {
        const auto count = std::min (num_frames - done, _partition - _collected);
        std::copy_n (input + done, count, _input.data() + _partition + _collected);
        const auto* answer = _output.data() + _partition + _collected;
        for (int i = 0; i < count; ++i)
            output[done + i] += answer[i];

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
    _transform.forward (_input.data(), _input_spectra[_latest]);

    std::fill (_sum.re.begin(), _sum.re.end(), 0.0f);
    std::fill (_sum.im.begin(), _sum.im.end(), 0.0f);
    for (std::size_t age = 0; age < size; ++age)
        addProduct (_partition_spectra[age], _input_spectra[(_latest + age) % size], _sum);

    _transform.inverse (_sum, _output.data());
    std::copy (_input.begin() + _partition, _input.end(), _input.begin());
    _collected = 0;
}

} // namespace nam
