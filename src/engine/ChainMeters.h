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

/** Everything that the audio thread reports to the interface. Levels are those of the last block. Peaks and flags are
    held until a reader resets them with an exchange. */
struct ChainMeters
{
    /** The sweep trails belong to the effects. */
    ChainMeters (dsp::SweepTrail& chorus, dsp::SweepTrail& envelopeFilter)
        : chorusTrail (chorus), filterTrail (envelopeFilter)
    {
    }

    /** Call only while audio is stopped. */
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
    std::atomic<float> inputPeak { 0.0f }; // for the level columns beside the faceplate, like `outputPeak`
    std::atomic<float> outputPeak { 0.0f };
    std::atomic<bool> inputClipped { false };
    std::atomic<bool> outputClipped { false };

    // Set while the level columns are visible. Otherwise `inputPeak`, `outputPeak` and the peaks of the drive are reset
    // before each block.
    std::atomic<bool> peaksWanted { true };

    // Levels after the amplifier and after the cabinet, measured only while `stageLevelsWanted` is set
    std::atomic<float> ampDb { silenceDb };
    std::atomic<float> cabDb { silenceDb };
    std::atomic<bool> stageLevelsWanted { false };

    std::atomic<float> gateGainDb { 0.0f };
    std::atomic<bool> gateClosedOnSignal { false }; // the gate attenuated a signal above its threshold
    std::atomic<float> limiterReductionDb { 0.0f };
    std::atomic<bool> limiterActed { false };

    std::atomic<float> compReductionDb { 0.0f };
    compressor::ScopeHistory compressorHistory;
    std::atomic<bool> compressorHistoryWanted { false };

    std::atomic<float> drivePeakIn { 0.0f };
    std::atomic<float> drivePeakOut { 0.0f };

    OctaveFeed octaveFeed;
    std::atomic<bool> isOctaveTracking { false };

    dsp::SweepTrail& chorusTrail; // phase of the modulation, 0 to 1
    dsp::SweepTrail& filterTrail; // cutoff in Hz
    std::atomic<float> filterHz { 150.0f };

    // Current settings of the delay, including the values in between while they glide
    std::atomic<float> delayTimeMs { 350.0f };
    std::atomic<float> delayOffsetMs { 0.0f };
    std::atomic<float> delayPeakIn { 0.0f }; // in the last block

    TransferScope transferScope;
    LevelHistory levelHistory;

    SpectrumTap beforeEqualiser, afterEqualiser;
    std::atomic<int> equaliserOrder { defaultFftOrder };
    SpectrumTap beforeCab, afterCab;
    SpectrumTap beforeReverb, reverbTail;

    // For a faceplate that glows with the playing. Measured only while the setting "view_lit_by_guitar" is on.
    std::atomic<float> guitarPeak { 0.0f };
    std::atomic<float> guitarTransient { 0.0f }; // see GuitarGlow::process()
};

} // namespace wrenamp
