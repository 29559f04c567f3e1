#include "nam/RowHistory.h"

#include <algorithm>

namespace nam
{

namespace
{

constexpr std::ptrdiff_t lineSamples = 16;

std::ptrdiff_t toWholeLines (std::ptrdiff_t samples)
{
    return (samples + lineSamples - 1) / lineSamples * lineSamples;
}

std::ptrdiff_t strideFor (std::ptrdiff_t start, int longestBlock)
{
    constexpr std::ptrdiff_t rarelyRewound = 256;
    const auto lines =
        toWholeLines (start + std::max (start, rarelyRewound) + longestBlock + kernels::maxLanes) / lineSamples;
    // An odd number: otherwise all rows would compete for a few places in the cache.
    return (lines | 1) * lineSamples;
}

} // namespace

RowHistory::RowHistory (int numRows, int lookback, int longestBlock)
    : _num_rows (numRows),
      _lookback (lookback),
      _longest_block (longestBlock),
      _start (toWholeLines (lookback)),
      _stride (strideFor (_start, longestBlock)),
      _position (_start),
      _storage (static_cast<std::size_t> (_stride / lineSamples * numRows))
{
}

void RowHistory::clear()
{
    std::fill (_storage.begin(), _storage.end(), Line {});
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
        auto* first = _storage.data()->samples + row * _stride;
        std::copy_n (first + _position - _lookback, _lookback, first + _start - _lookback);
    }
    _position = _start;
}

} // namespace nam
