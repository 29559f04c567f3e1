#pragma once

#include "analysis/AnalysisRing.h"
#include "analysis/HumModel.h"
#include "analysis/PolyReading.h"
#include "analysis/StringTargets.h"
#include "dsp/Biquad.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace wrenamp::analysis
{

class StringTracker;

/** Polyphonic tuner: detects plucks and then measures all strings that are ringing. */
class PolyTuner
{
public:
    bool showPoly = false; // set by the owner: display all strings instead of a single note

    PolyTuner();
    ~PolyTuner();

    /** Sets the strings to measure, clears their readings and cancels a running measurement. */
    void setTargets (const Tuning&, double referenceHz);

    /** Allocates the buffers. Before the first call, feed() does nothing. */
    void prepare (double sampleRate);

    /** Clears the signal history and all readings. */
    void reset();

    /** Call once per tick. Reads the new samples and continues the measurement for a limited time. */
    void feed (const AnalysisRing&, AnalysisRing::Scratch&, double floorDb);

    const PolyReading& reading() const noexcept { return published; }

private:
    /** State since the last reset. Positions count decimated samples. */
    struct SignalState
    {
        std::array<dsp::BiquadState<double>, 4> antiAlias;
        dsp::BiquadState<double> attackHighPass;
        double highBandSum = 0.0;
        int decimationPhase = 0;
        std::uint64_t position = 0;

        // Plucks are detected by their power above 1 kHz.
        double highBandFast = 0.0, highBandSlow = 0.0;
        int envelopePhase = 0;
        std::array<double, 15> envelope {}; // newest first
        bool attackSeen = false;
        std::uint64_t lastAttackAt = 0;
        int attackCount = 0;

        double signalPower = 0.0;
        double peakPower = 0.0; // since the last pluck
        bool peakValid = false;
        HumModel hum;
        std::uint64_t lastHumAt = 0;

        bool ringPrimed = false;
        std::uint64_t ringReadCount = 0;

        bool jobRunning = false;
        std::uint64_t jobStart = 0;
        std::uint64_t lastJobAt = 0;
        int lastJobAttack = -1;
    };

    void processSample (double sample);
    void processDecimated (double sample, double highBandPower);
    void detectAttack();
    void analyseHum();
    std::vector<float> copyHistory (std::uint64_t from, std::uint64_t to) const;
    std::uint64_t samplesIn (double seconds) const noexcept;

    bool mayContinueJob() const noexcept;
    bool startJob();
    double workDone() const noexcept;

    static constexpr std::size_t historySize = 16384;

    StringTargets targets;
    PolyReading published;

    double decimatedRate = 0.0;
    int decimation = 1;
    std::array<dsp::BiquadCoefficients, 4> antiAlias;
    dsp::BiquadCoefficients attackHighPass;
    double envelopeCoefficient = 0.0, powerCoefficient = 0.0;
    int envelopeDecimation = 4;
    double floorAmplitude = 0.0;

    SignalState state;
    std::vector<float> history; // ring buffer of the decimated signal
    std::unique_ptr<HumAnalysis> humAnalysis;
    std::unique_ptr<StringTracker> tracker;
};

} // namespace wrenamp::analysis
