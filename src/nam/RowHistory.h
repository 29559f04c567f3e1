#pragma once

#include "nam/Kernels.h"

#include <vector>

namespace nam
{

/** Channels as rows of samples, whose past lies in one piece before the current block. */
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
    int _longest_block;
    std::ptrdiff_t _start; // of the first block
    std::ptrdiff_t _stride;
    std::ptrdiff_t _position;
    std::vector<Line> _storage;
};

} // namespace nam
