#pragma once

#include "analysis/AnalysisRing.h"
#include "analysis/HumWatch.h"
#include "analysis/PitchEstimator.h"

#include <cstdint>
#include <vector>

namespace wrenamp::analysis
{

/** Tracks the pitch of a single note for the needle display. */
class PitchTracker
{
public:
    float referenceHz = 440.0f; // of A4
    float pitchHz = 0.0f;       // 0: none
    float cents = 0.0f;         // from the nearest note, smoothed
    int humHz = 0;              // 50 or 60 while the input is mains hum, otherwise 0

    void prepare (double sampleRate);
    bool isPrepared() const noexcept { return rate > 0.0; }

    /** Call once per tick. `nowMs` is a millisecond counter that may wrap around. */
    void trackPitch (const AnalysisRing&, double lowestHz, double floorAmplitude, std::uint32_t nowMs);

private:
    double measureLevel() const noexcept;
    void updateDisplay (float estimate, std::uint32_t nowMs);

    double rate = 0.0;
    PitchEstimator estimator;
    HumWatch humWatch;
    AnalysisRing::Snapshot snapshot {};

    std::vector<float> estimates; // the latest few, oldest first
    std::uint32_t lastEstimateAt = 0;
};

} // namespace wrenamp::analysis
