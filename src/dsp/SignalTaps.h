#pragma once

namespace wrenamp::compressor
{

/** What a compressor heard and did during one block, sample by sample. */
struct SignalTaps
{
    const float* input = nullptr;
    const float* wet = nullptr;    // before the make-up
    const float* output = nullptr; // before the make-up
    const float* gainDb = nullptr; // 0 or negative; may be missing
    int numSamples = 0;
    bool rms = false;       // levels are root mean squares, as the detector has them, and not peaks
    bool restarted = false; // the block before this one was not tapped
};

} // namespace wrenamp::compressor
