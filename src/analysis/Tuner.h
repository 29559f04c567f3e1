#pragma once

#include "analysis/PitchTracker.h"
#include "analysis/PolyTuner.h"
#include "analysis/StrobeTuner.h"
#include "tables/Tunings.h"

#include <cstdint>
#include <functional>

namespace wrenamp::analysis
{

/** The tuner with all its displays. Message thread only: the interface reads the members that tick() updates. */
class Tuner
{
public:
    enum TunerDisplay
    {
        Needle,
        Strobe,
        Poly,
        Auto // Poly after a strum, Needle otherwise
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

    /** Called by the owner after each tick(). */
    std::function<void()> onTick;

    Tuner();

    /** Call 30 times a second. While `isActive` is false, the last pitch is kept. `nowMs` may wrap around. */
    void tick (const Settings&, bool isActive, double sampleRate, std::uint32_t nowMs, const AnalysisRing&);

private:
    void feedPolyTuner (const Settings&, double sampleRate, const AnalysisRing&);
    void chooseView();
    void resetPolyTuner();

    double preparedRate = 0.0;
    AnalysisRing::Scratch scratch {};

    const Tuning* targetTuning = nullptr; // last targets of the poly tuner
    float targetReferenceHz = 0.0f;
    double polyPreparedRate = 0.0;
    bool polyFed = false;

    // For the Auto display: state of the last reading with a measured string.
    bool autoSeen = false;
    bool autoTwoStrings = false;
    int autoAttack = 0;
};

} // namespace wrenamp::analysis
