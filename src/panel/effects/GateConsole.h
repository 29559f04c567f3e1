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

    /** Opens the menu of a block at a position on the screen. If `proposedThreshold` is given, the gate gets this
        threshold when the menu switches it on. */
    void
    showMenu (juce::Component& block, juce::Point<int> screenPosition, std::optional<float> proposedThreshold = {});

    GateLearner& getLearner() noexcept { return learner; }

    std::function<void()> onLearnStart;
    std::function<void (const juce::String&)> onStatus; // the result of the learning as text
    bool bassEdition = false;

private:
    void setStrength (float thresholdDb, bool metal) const;
    void toggle (std::optional<float> proposedThreshold) const;
    void reset() const;

    ParameterLinks links;
    GateLearner learner;
};

} // namespace wrenamp
