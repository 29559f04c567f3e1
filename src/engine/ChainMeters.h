#pragma once

#include "engine/Levels.h"

#include <atomic>

namespace wrenamp
{

/** What the audio thread tells the interface. Levels hold the last block; peaks and flags wait until a reader takes
    them with an exchange. */
struct ChainMeters
{
    std::atomic<float> inputDb { silenceDb };
    std::atomic<float> ampDb { silenceDb };
    std::atomic<float> cabDb { silenceDb };

    std::atomic<float> inputPeak { 0.0f }; // for the column beside the faceplate, as is the one below
    std::atomic<float> outputPeak { 0.0f };

    std::atomic<float> gateGainDb { 0.0f };
    std::atomic<float> compReductionDb { 0.0f };
    std::atomic<float> limiterReductionDb { 0.0f };

    std::atomic<float> drivePeakIn { 0.0f };
    std::atomic<float> drivePeakOut { 0.0f };
    std::atomic<float> guitarPeak { 0.0f };      // what the faceplate glows with
    std::atomic<float> guitarTransient { 0.0f }; // how far the attack stands out, 1 for none

    std::atomic<bool> inputClipped { false };
    std::atomic<bool> outputClipped { false };
    std::atomic<bool> gateClosedOnSignal { false }; // the gate cuts something louder than its threshold
    std::atomic<bool> limiterActed { false };
};

} // namespace wrenamp
