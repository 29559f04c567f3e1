#include "nam/RowHistory.h"

#include <algorithm>

namespace nam
{

namespace
{

std::ptrdiff_t strideFor (int lookback, int longestBlock)
{
    constexpr std::ptrdiff_t lineSamples = 16; // a cache line
    constexpr int rarelyRewound = 256;

    const auto samples = lookback + std::max (lookback, rarelyRewound) + longestBlock + kernels::maxLanes;
    // An odd number of lines: otherwise all rows would compete for a few places in the cache.
    return (samples / lineSamples | 1) * lineSamples + 2 * lineSamples;
}

} // namespace

RowHistory::RowHistory (int numRows, int lookback, int longestBlock)
    : _num_rows (numRows),
      _lookback (lookback),
      _longest_block (longestBlock),
      _stride (strideFor (lookback, longestBlock)),
      _position (lookback),
      _storage (static_cast<std::size_t> (_stride * numRows))
{
}

void RowHistory::clear()
{
    std::fill (_storage.begin(), _storage.end(), 0.0f);
}

void RowHistory::advance (int num_frames)
{
    if (_lookback == 0)
        return;

    _position += num_frames;
    if (_position + _longest_block + kernels::maxLanes <= _stride)
        return;

    for (int row = 0; row < _num_rows; ++row)
    {
        auto* start = _storage.data() + row * _stride;
        std::copy_n (start + _position - _lookback, _lookback, start);
    }
    _position = _lookback;
}

} // namespace nam
