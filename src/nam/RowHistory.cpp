#include "nam/RowHistory.h"

#include <algorithm>

namespace nam
{

namespace
{

constexpr int lineSamples = 16;

std::ptrdiff_t toWholeLines (std::ptrdiff_t samples)
{
    return (samples + lineSamples - 1) / lineSamples * lineSamples;
}

/** Rounds up to an odd number of cache lines. With an even one, the rows would compete for a few cache sets. */
std::ptrdiff_t toOddLines (std::ptrdiff_t samples)
{
    return (toWholeLines (samples) / lineSamples | 1) * lineSamples;
}

} // namespace

RowHistory::RowHistory (int numRows, int lookback, int longestBlock)
    : _num_rows (numRows),
      _lookback (lookback),
      _longest_block (toWholeLines (longestBlock)),
      // A multiple of the longest block, so that blocks of that length never cross the end of the ring. Several of
      // them, so that the second position is rarely needed.
      _length (_longest_block * std::max<std::ptrdiff_t> (4, (lookback + kernels::maxLanes) / _longest_block + 2)),
      _stride (toOddLines (_length + 3 * _longest_block + kernels::maxLanes)),
      _storage (static_cast<std::size_t> (_stride / lineSamples * numRows))
{
}

kernels::Rows RowHistory::delayedBy (int samples)
{
    const auto wrap = _position < samples ? _length : 0;
    return { block() + wrap - samples, _stride, _num_rows };
}

std::ptrdiff_t RowHistory::copyDistance() const
{
    if (_lookback == 0)
        return 0;
    if (_position < _longest_block)
        return _length;
    return _position + _longest_block > _length ? -_length : 0;
}

void RowHistory::clear()
{
    std::fill (_storage.begin(), _storage.end(), Line {});
}

void RowHistory::copyBlock (int num_frames)
{
    if (const auto distance = copyDistance(); distance != 0)
        for (int index = 0; index < _num_rows; ++index)
            std::copy_n (row (index), num_frames, row (index) + distance);
}

void RowHistory::advance (int num_frames)
{
    if (_lookback == 0)
        return;

    _position += num_frames;
    if (_position >= _length)
        _position -= _length;
}

} // namespace nam
