#pragma once

#include "nam/Kernels.h"

#include <vector>

namespace nam
{

/** Channels as rows of samples, whose past lies in one piece before the current block.

    The buffer starts over now and then. What will then be past is written in both places from the start, because moving
    it all at once would make one block in a hundred far more expensive than the others. */
class RowHistory
{
public:
    RowHistory (int numRows, int lookback, int longestBlock);

    /** Forgets everything. */
    void clear();

    /** Where the current block starts in the first row. */
    float* block() { return _storage.data()->samples + _position; }
    std::ptrdiff_t stride() const { return _stride; }
    float* row (int index) { return block() + index * _stride; }
    int numRows() const { return _num_rows; }
    /** All rows, some samples back. */
    kernels::Rows before (int samples) { return { block() - samples, _stride, _num_rows }; }

    /** How far from the block its second place is; 0 when it needs none. */
    std::ptrdiff_t copyDistance() const { return _position < _length ? 0 : -_length; }
    /** For blocks that were not written in both places. */
    void copyBlock (int num_frames);

    /** Turns the block into past. Without a lookback the next block takes its place. */
    void advance (int num_frames);

private:
    // Blocks of a usual length then always start with a cache line, which saves the processor many a second access.
    struct alignas (64) Line
    {
        float samples[16];
    };

    int _num_rows;
    int _lookback;
    std::ptrdiff_t _length; // from a place to its second one
    std::ptrdiff_t _end;    // where the buffer starts over
    std::ptrdiff_t _stride;
    std::ptrdiff_t _position;
    std::vector<Line> _storage;
};

} // namespace nam
