#pragma once

#include "nam/DSP.h"

#include <cstddef>
#include <vector>

namespace nam
{

/** A model that looks back at its own past input. */
class Buffer : public DSP
{
public:
    Buffer (int in_channels, int out_channels, int receptive_field, double expected_sample_rate);

    /** Makes room for the largest block and forgets the past. */
    void SetMaxBufferSize (int maxBufferSize) override;

protected:
    /** Appends a block to the history; the model's window ends at _input_buffer_offset + num_frames. */
    virtual void _update_buffers_ (float** input, int num_frames);
    virtual void _rewind_buffers_();
    /** Ends a block. */
    void _advance_input_buffer_ (int num_frames) { _input_buffer_offset += num_frames; }

    int _receptive_field;
    std::ptrdiff_t _input_buffer_offset;
    std::vector<std::vector<float>> _input_buffers; // with room for a whole register behind a block
};

} // namespace nam
