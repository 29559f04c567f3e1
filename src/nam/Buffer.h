#pragma once

#include "nam/DSP.h"

#include <cstddef>
#include <vector>

namespace nam
{

/** Base class of models that need a history of their input. */
class Buffer : public DSP
{
public:
    Buffer (int in_channels, int out_channels, int receptive_field, double expected_sample_rate);

    /** Allocates and clears the history. */
    void SetMaxBufferSize (int max_buffer_size) override;

protected:
    /** Writes a block to the history, starting at _input_buffer_offset. */
    virtual void _update_buffers_ (float** input, int num_frames);
    /** Moves the latest input back to the start of the history. */
    virtual void _rewind_buffers_();
    /** Call at the end of each block. */
    void _advance_input_buffer_ (int num_frames) { _input_buffer_offset += num_frames; }

    int _receptive_field;
    std::ptrdiff_t _input_buffer_offset;
    std::vector<std::vector<float>> _input_buffers; // one per channel, with room for a SIMD register after a block
};

} // namespace nam
