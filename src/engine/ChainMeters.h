#pragma once

#include "dsp/RollingSpectrumTap.h"
#include "dsp/ScopeHistory.h"
#include "dsp/SweepTrail.h"
#include "engine/LevelHistory.h"
#include "engine/Levels.h"
#include "engine/LoadMeter.h"
#include "engine/OctaveFeed.h"
#include "engine/ScopeRing.h"

#include <atomic>

namespace wrenamp
{

/** All that the audio thread tells the interface. Levels hold the last block; peaks and flags wait until a reader takes
    them with an exchange. */
struct ChainMeters
{
    /** Each effect keeps the trail of its sweep itself. */
    ChainMeters (dsp::SweepTrail& chorus, dsp::SweepTrail& envelopeFilter)
        : chorusTrail (chorus), filterTrail (envelopeFilter)
    {
    }

    /** While no block runs. */
    void prepare (double sampleRate) noexcept
    {
        levelHistory.prepare (sampleRate);
        compressorHistory.prepare (sampleRate);
        octaveFeed.prepare (sampleRate);
        for (auto* tap : { &beforeEqualiser, &afterEqualiser, &beforeCab, &afterCab, &beforeReverb, &reverbTail })
            tap->resetPositions();
    }

    LoadMeter load;

    std::atomic<float> inputDb { silenceDb };
    std::atomic<float> inputPeak { 0.0f }; // for the column beside the faceplate, as is the one below
    std::atomic<float> outputPeak { 0.0f };
    std::atomic<bool> inputClipped { false };
    std::atomic<bool> outputClipped { false };

    // Without it the peaks of these columns and of the drive's are those of the last block: nobody sees them.
    std::atomic<bool> peaksWanted { true };

    // Behind the amplifier and behind the cabinet, for a meter that sets `stageLevelsWanted` while it shows them
    std::atomic<float> ampDb { silenceDb };
    std::atomic<float> cabDb { silenceDb };
    std::atomic<bool> stageLevelsWanted { false };

    std::atomic<float> gateGainDb { 0.0f };
    std::atomic<bool> gateClosedOnSignal { false }; // the gate cuts something louder than its threshold
    std::atomic<float> limiterReductionDb { 0.0f };
    std::atomic<bool> limiterActed { false };

    std::atomic<float> compReductionDb { 0.0f };
    compressor::ScopeHistory compressorHistory;
    std::atomic<bool> compressorHistoryWanted { false };

    std::atomic<float> drivePeakIn { 0.0f };
    std::atomic<float> drivePeakOut { 0.0f };

    OctaveFeed octaveFeed;
    std::atomic<bool> octaveFollows { false }; // a note

    dsp::SweepTrail& chorusTrail; // the place in the sweep, 0 to 1
    dsp::SweepTrail& filterTrail; // Hz
    std::atomic<float> filterHz { 150.0f };

    // What the echoes are like right now, also while they glide
    std::atomic<float> delayTimeMs { 350.0f };
    std::atomic<float> delayOffsetMs { 0.0f };
    std::atomic<float> delayPeakIn { 0.0f }; // of the last block

    TransferScope transferScope;
    LevelHistory levelHistory;

    SpectrumTap beforeEqualiser, afterEqualiser;
    std::atomic<int> equaliserOrder { quickSpectrum };
    SpectrumTap beforeCab, afterCab;
    SpectrumTap beforeReverb, reverbTail;

    // For a faceplate that glows with the guitar, while the setting "view_lit_by_guitar" is on
    std::atomic<float> guitarPeak { 0.0f };
    std::atomic<float> guitarTransient { 0.0f }; // how far the attack stands out, 1 for none
};

} // namespace wrenamp
