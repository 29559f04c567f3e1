#include "analysis/Tuner.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <cmath>

namespace wrenamp::analysis
{

void Tuner::tick (
    const Settings& settings, bool isActive, double sampleRate, std::uint32_t nowMs, const AnalysisRing& ring)
{
    const juce::ScopedNoDenormals noDenormals;

    strobeTuner.strobeShown = settings.display == strobe;
    if (! isActive)
        return strobeTuner.startAfresh();

    if (sampleRate > 0.0 && ! juce::approximatelyEqual (sampleRate, preparedRate))
    {
        pitchTracker.prepare (sampleRate);
        strobeTuner.prepare (sampleRate);
        preparedRate = sampleRate;
    }

    pitchTracker.referenceHz = settings.referenceHz >= 1 ? static_cast<float> (settings.referenceHz) : 440.0f;
    pitchTracker.listen (
        ring, std::clamp (settings.lowestHz, 20.0, 400.0), std::pow (10.0, settings.floorDb / 20.0), nowMs);

    if (settings.display == strobe)
        strobeTuner.run (ring, scratch, pitchTracker.pitchHz, pitchTracker.referenceHz, settings.floorDb);
    else
        strobeTuner.startAfresh();
}

} // namespace wrenamp::analysis
