#pragma once

#include "analysis/PitchTracker.h"
#include "analysis/StrobeTuner.h"

#include <cstdint>

namespace wrenamp::analysis
{

/** Everything that the tuner knows. The interface reads the records on the message thread, where tick() renews them. */
class Tuner
{
public:
    enum Display
    {
        needle,
        strobe
    };

    struct Settings
    {
        int display = needle;
        int referenceHz = 440;
        int floorDb = -60;
        double lowestHz = 40.0;
    };

    PitchTracker pitchTracker;
    StrobeTuner strobeTuner;

    /** Thirty times a second. An inactive tuner keeps its last pitch; `nowMs` is a counter that may wrap. */
    void tick (const Settings&, bool isActive, double sampleRate, std::uint32_t nowMs, const AnalysisRing&);

private:
    double preparedRate = 0.0;
    AnalysisRing::Scratch scratch {};
};

} // namespace wrenamp::analysis
