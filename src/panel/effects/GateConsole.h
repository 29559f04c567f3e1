#pragma once

#include "kit/ParameterLinks.h"
#include "panel/effects/GateLearner.h"

#include <functional>
#include <optional>

namespace wrenamp
{

/** The gate's settings menu, and the learner of its threshold. */
class GateConsole final
{
public:
    GateConsole (juce::AudioProcessorValueTreeState&, const std::atomic<float>& inputDb);

    /** At a place on the screen, as large as the window of the component that asks for it. With a proposal, switching
       the gate on there takes it as the threshold. */
    void
    showMenu (juce::Point<int> place, std::optional<float> proposedThreshold = {}, juce::Component* askedBy = nullptr);

    GateLearner& getLearner() noexcept { return learner; }

    std::function<void()> onLearnStart;
    std::function<void (const juce::String&)> onStatus; // how the learning ended, in words
    bool bassEdition = false;

private:
    void choosePreset (float thresholdDb, bool metal) const;
    void toggle (std::optional<float> proposedThreshold) const;
    void reset() const;

    ParameterLinks links;
    GateLearner learner;

    JUCE_DECLARE_WEAK_REFERENCEABLE (GateConsole)
};

} // namespace wrenamp
