#pragma once

#include "nam/Kernels.h"

#include <vector>

namespace nam
{

/** Ring buffer with the history of a signal, one row of samples for each channel.

    A block at the start of the ring or across its end is written twice, one ring length apart. So any section up to the
    length of a block is contiguous in memory. */
class RowHistory
{
public:
    RowHistory (int num_rows, int lookback, int longest_block);

    void Clear();

    /** Returns the start of the current block in the first row. */
    float* Block() { return reinterpret_cast<float*> (_storage.data()) + _longest_block + _position; }
    std::ptrdiff_t Stride() const { return _stride; }
    float* Row (int index) { return Block() + index * _stride; }
    int NumRows() const { return _num_rows; }
    /** Returns all rows, delayed by the given number of samples, which is at most the lookback. */
    kernels::Rows DelayedBy (int samples);

    /** Returns the distance from the current block to its second position, or 0 when it needs none. */
    std::ptrdiff_t CopyDistance() const;
    /** Copies the current block to its second position. Only for blocks that were not written to both positions. */
    void CopyBlock (int num_frames);

    /** Ends the current block. Without a lookback, the next block overwrites it. */
    void Advance (int num_frames);

private:
    // With this alignment, blocks of the usual length start at a cache line, so their SIMD accesses never span two.
    struct alignas (64) Line
    {
        float samples[16];
    };

    int _num_rows;
    int _lookback;
    std::ptrdiff_t _longest_block;
    std::ptrdiff_t _length; // of the ring, which starts one block after the start of a row
    std::ptrdiff_t _stride;
    std::ptrdiff_t _position = 0;
    std::vector<Line> _storage;
};

} // namespace nam
