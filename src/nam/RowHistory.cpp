#include "nam/RowHistory.h"

#include <algorithm>

namespace nam
{

namespace
{

constexpr int line_samples = 16;

std::ptrdiff_t to_whole_lines (std::ptrdiff_t samples)
{
    return (samples + line_samples - 1) / line_samples * line_samples;
}

/** Rounds up to an odd number of cache lines. With an even one, the rows would compete for a few cache sets. */
std::ptrdiff_t to_odd_lines (std::ptrdiff_t samples)
{
    return (to_whole_lines (samples) / line_samples | 1) * line_samples;
}

} // namespace

RowHistory::RowHistory (int num_rows, int lookback, int longest_block)
    : _num_rows (num_rows),
      _lookback (lookback),
      _longest_block (to_whole_lines (longest_block)),
      // A multiple of the longest block, so that blocks of that length never cross the end of the ring. Several of
      // them, so that the second position is rarely needed.
      _length (_longest_block * std::max<std::ptrdiff_t> (4, (lookback + kernels::max_lanes) / _longest_block + 2)),
      _stride (to_odd_lines (_length + 3 * _longest_block + kernels::max_lanes)),
      _storage (static_cast<std::size_t> (_stride / line_samples * num_rows))
{
}

kernels::Rows RowHistory::DelayedBy (int samples)
{
    const auto wrap = _position < samples ? _length : 0;
    return { Block() + wrap - samples, _stride, _num_rows };
}

std::ptrdiff_t RowHistory::CopyDistance() const
{
    if (_lookback == 0)
        return 0;
    if (_position < _longest_block)
        return _length;
    return _position + _longest_block > _length ? -_length : 0;
}

void RowHistory::Clear()
{
    std::fill (_storage.begin(), _storage.end(), Line {});
}

void RowHistory::CopyBlock (int num_frames)
{
    if (const auto distance = CopyDistance(); distance != 0)
        for (int index = 0; index < _num_rows; ++index)
            std::copy_n (Row (index), num_frames, Row (index) + distance);
}

void RowHistory::Advance (int num_frames)
{
    if (_lookback == 0)
        return;

    _position += num_frames;
    if (_position >= _length)
        _position -= _length;
}

} // namespace nam
