#pragma once

#include <Eigen/Core>

namespace nam
{

/** History of a signal. Each block that can be read from it is contiguous in memory. */
class RingBuffer
{
public:
    /** Sets how many columns before the current block can be read. Takes effect with the next Reset(). */
    void SetMaxLookback (long columns) { _max_lookback = columns; }
    /** Allocates and clears the history. */
    void Reset (int channels, int max_buffer_size);

    void Write (const Eigen::Ref<const Eigen::MatrixXf>& input, int num_frames);
    /** Returns the columns that start `lookback` columns before the block just written. */
    auto Read (int num_frames, long lookback) const
    {
        return _storage.middleCols (_write_position - lookback, num_frames);
    }
    void Advance (int num_frames) { _write_position += num_frames; }

private:
    Eigen::MatrixXf _storage;
    long _write_position = 0;
    long _max_lookback = 0;
};

} // namespace nam
