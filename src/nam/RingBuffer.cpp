#include "nam/RingBuffer.h"

namespace nam
{

void RingBuffer::Reset (int channels, int max_buffer_size)
{
    // Room for two lookbacks: the history that Write() moves back to the start then never overlaps itself.
    _storage.setZero (channels, max_buffer_size + 2 * _max_lookback);
    _write_position = _max_lookback;
}

void RingBuffer::Write (const Eigen::Ref<const Eigen::MatrixXf>& input, int num_frames)
{
    if (_write_position + num_frames > _storage.cols())
    {
        _storage.leftCols (_max_lookback) = _storage.middleCols (_write_position - _max_lookback, _max_lookback);
        _write_position = _max_lookback;
    }
    _storage.middleCols (_write_position, num_frames) = input.leftCols (num_frames);
}

} // namespace nam
