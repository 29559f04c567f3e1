#pragma once

namespace wrenamp::compressor
{

/** The signals inside a compressor during one block, for its level display. */
struct SignalTaps
{
    const float* input = nullptr;
    const float* wet = nullptr;    // compressed, without make-up gain
    const float* output = nullptr; // dry/wet mix, without make-up gain
    const float* gainDb = nullptr; // 0 or negative; may be nullptr
    int numSamples = 0;
    bool rms = false;       // the detector measures RMS levels: display them instead of peaks
    bool restarted = false; // the previous block was not tapped
};

} // namespace wrenamp::compressor
