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

/** An odd number of lines: otherwise all rows would compete for a few places in the cache. */
std::ptrdiff_t toOddLines (std::ptrdiff_t samples)
{
    return (toWholeLines (samples) / lineSamples | 1) * lineSamples;
}

} // namespace

RowHistory::RowHistory (int numRows, int lookback, int longestBlock)
    : _num_rows (numRows),
      _lookback (lookback),
      // A block's second place must lie before all that the block looks back at.
      _length (toWholeLines (std::max (lookback, 256) + longestBlock + kernels::maxLanes)),
      _end (_length + longestBlock + lookback),
      _stride (toOddLines (_end + longestBlock + kernels::maxLanes)),
      _position (toWholeLines (lookback)),
      _storage (static_cast<std::size_t> (_stride / lineSamples * numRows))
{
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
    if (_position >= _end)
        _position -= _length;
}

} // namespace nam
