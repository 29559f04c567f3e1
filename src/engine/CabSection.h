#pragma once

#include "dsp/CabConvolver.h"
#include "engine/ChainMeters.h"
#include "engine/Lanes.h"
#include "engine/StageFader.h"

#include <atomic>

namespace wrenamp
{

/** The cabinet in the chain. */
class CabSection
{
public:
    void prepare (double sampleRate, int maximumSamples, int numLanes, bool on);

    void process (const Lanes& block, bool on, ChainMeters& meters) noexcept;

    dsp::CabConvolver convolver;

    /** The chosen response is missing: better nothing than the bare amplifier. */
    std::atomic<bool> silent { false };

    // For the interface
    SpectrumTap input, output;

private:
    StageFader fader;
    LaneBuffer dry;
    double rate = 48000.0;
    BlockGain audible;
};

} // namespace wrenamp
