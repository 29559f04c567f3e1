#pragma once

#include "nam/Kernels.h"

#include <vector>

namespace nam
{

/** Channels as rows of samples, which go round in a ring with their past behind them.

    A block that lies across the end of the ring, or at its start, is written in a second place too. So any stretch as
    long as a block lies in one piece, wherever it begins. */
class RowHistory
{
public:
    RowHistory (int numRows, int lookback, int longestBlock);

    /** Forgets everything. */
    void clear();

    /** Where the current block starts in the first row. */
    float* block() { return reinterpret_cast<float*> (_storage.data()) + _longest_block + _position; }
    std::ptrdiff_t stride() const { return _stride; }
    float* row (int index) { return block() + index * _stride; }
    int numRows() const { return _num_rows; }
    /** All rows, at most the lookback's samples back. */
    kernels::Rows before (int samples);

    /** How far from the block its second place is; 0 when it needs none. */
    std::ptrdiff_t copyDistance() const;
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
    std::ptrdiff_t _longest_block;
    std::ptrdiff_t _length; // of the ring, which starts one block after the row
    std::ptrdiff_t _stride;
    std::ptrdiff_t _position = 0;
    std::vector<Line> _storage;
};

} // namespace nam
