#pragma once

#include "kit/ParameterLinks.h"
#include "panel/effects/GateLearner.h"

#include <functional>
#include <optional>

namespace wrenamp
{

/** The noise gate's menu, and the learner that sets its threshold. */
class GateConsole final
{
public:
    GateConsole (juce::AudioProcessorValueTreeState&, const std::atomic<float>& inputDb);

    /** Opens the menu at a position on the screen, scaled like the window of `target`. If `proposedThreshold` is given,
        the gate gets this threshold when the menu switches it on. */
    void
    showMenu (juce::Point<int> place, std::optional<float> proposedThreshold = {}, juce::Component* target = nullptr);

    GateLearner& getLearner() noexcept { return learner; }

    std::function<void()> onLearnStart;
    std::function<void (const juce::String&)> onStatus; // the result of the learning as text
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
