#include "engine/EffectSwitch.h"

#include <juce_core/juce_core.h>

#include <algorithm>

namespace wrenamp
{
namespace
{

constexpr int longestWire = 262144;

} // namespace

void EffectSwitch::prepare (double sampleRate, int maximumSamples, bool on, int longestLatency, double settlingSeconds)
{
    delay.prepare (longestLatency);
    dry.prepare (maximumSamples);
    fader.prepare (sampleRate, on, settlingSeconds);
}

bool EffectSwitch::begin (const Lanes& block, bool on, int latency) noexcept
{
    ramp = fader.next (on, block.numSamples);
    const auto isDryHeard = ramp.ramping || ! ramp.isAudible();
    delay.process (
        block.channels, isDryHeard ? dry.like (block).channels : nullptr, block.count, block.numSamples, latency);
    return ramp.isAudible();
}

void EffectSwitch::end (const Lanes& block) noexcept
{
    const auto delayed = dry.like (block);
    if (ramp.ramping)
        crossfade (delayed, block, ramp);
    else if (! ramp.isAudible())
        for (int lane = 0; lane < block.count; ++lane)
            juce::FloatVectorOperations::copy (block[lane], delayed[lane], block.numSamples);
}

void EffectSwitch::rest (const Lanes& block) noexcept
{
    delay.process (block.channels, nullptr, block.count, block.numSamples, 0);
    fader.switchOff();
}

void EffectSwitch::follow (int latencySamples, double sampleRate)
{
    delay.lengthen (std::clamp (latencySamples, 0, longestWire));

    if (shortfallReported || ! delay.hasFallenShort())
        return;

    shortfallReported = true;
    const auto carried = delay.getLongest();
    juce::Logger::writeToLog (
        "WrenAmp: bypass wire 0 was asked for more delay than it carried, at " + juce::String (sampleRate)
        + " Hz. It was asked for " + juce::String (latencySamples) + " and now carries " + juce::String (carried)
        + juce::String::fromUTF8 (
            carried < latencySamples
                ? " — it has NOT caught up, so the shortfall is standing."
                : " — it has caught up, so the shortfall was the blocks between a model landing and this pump."));
}

} // namespace wrenamp
