#pragma once

#include "analysis/PitchTracker.h"
#include "analysis/PolyTuner.h"
#include "analysis/StrobeTuner.h"
#include "tables/Tunings.h"

#include <cstdint>
#include <functional>

namespace wrenamp::analysis
{

/** Everything that the tuner knows. The interface reads the records on the message thread, where tick() renews them. */
class Tuner
{
public:
    enum TunerDisplay
    {
        Needle,
        Strobe,
        Poly,
        Auto // the strings of a strum, one note otherwise
    };

    struct Settings
    {
        int display = Needle;
        const Tuning* tuning = &tunings.front();
        int referenceHz = 440;
        int floorDb = -60;
        double lowestHz = 40.0;
    };

    PitchTracker pitchTracker;
    StrobeTuner strobeTuner;
    PolyTuner polyTuner;

    /** Told of each new reading by whoever calls tick(). */
    std::function<void()> onReading;

    Tuner();

    /** Thirty times a second. An inactive tuner keeps its last pitch; `nowMs` is a counter that may wrap. */
    void tick (const Settings&, bool isActive, double sampleRate, std::uint32_t nowMs, const AnalysisRing&);

private:
    void feedPolyTuner (const Settings&, double sampleRate, const AnalysisRing&);
    void chooseView();
    void resetPolyTuner();

    double preparedRate = 0.0;
    AnalysisRing::Scratch scratch {};

    const Tuning* targetTuning = nullptr; // what the poly tuner was set to
    float targetReferenceHz = 0.0f;
    double polyPreparedRate = 0.0;
    bool polyFed = false;

    // Of the last reading that had a string
    bool autoSeen = false;
    bool autoTwoStrings = false;
    int autoAttack = 0;
};

} // namespace wrenamp::analysis
