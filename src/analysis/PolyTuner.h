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

/** Reads all strings of a strum at once. It listens for plucks, and measures what rings on after each. */
class PolyTuner
{
public:
    bool showPoly = false; // set by the owner: the interface shows the strings instead of one note

    PolyTuner();
    ~PolyTuner();

    /** The strings to listen for. Their readings are empty until the next measurement; one under way is dropped. */
    void setTargets (const Tuning&, double referenceHz);

    /** Makes the buffers; until then feed() does nothing. */
    void prepare (double sampleRate);

    /** Forgets everything that was heard. */
    void reset();

    /** Once per tick: takes the new samples and spends a bounded time on measuring. */
    void feed (const AnalysisRing&, AnalysisRing::Scratch&, double floorDb);

    const PolyReading& reading() const noexcept { return published; }

private:
    /** What was heard since the last reset. Positions count samples at the lower rate. */
    struct Listening
    {
        std::array<dsp::BiquadState<double>, 4> antiAlias;
        dsp::BiquadState<double> attackHighPass;
        double highBandSum = 0.0;
        int decimationPhase = 0;
        std::uint64_t position = 0;

        // Plucks show in what lies above 1 kHz.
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

    void takeSample (double sample);
    void takeDecimated (double sample, double highBandPower);
    void detectAttack();
    void analyseHum();
    std::vector<float> latest (std::uint64_t from, std::uint64_t to) const;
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

    Listening heard;
    std::vector<float> history; // of the decimated signal, at its position modulo the size
    std::unique_ptr<HumAnalysis> humAnalysis;
    std::unique_ptr<StringTracker> tracker;
};

} // namespace wrenamp::analysis
