#pragma once

#include "kit/BlockFrame.h"
#include "panel/block/GuardLamp.h"
#include "panel/block/GuardRail.h"

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

namespace wrenamp
{

/** A narrow block that guards a level: a rail with its scale, and a lamp under it. A second rail and a picture may
    stand beside them. */
class GuardBlock final : public BlockFrame
{
public:
    struct Mark
    {
        float value = 0.0f;
        bool labelled = false;
    };

    /** The level lights the lamp, 0 to 1; the flag marks a hit until the lamp is clicked. */
    GuardBlock (const juce::String& name,
                juce::RangedAudioParameter& value,
                juce::RangedAudioParameter& power,
                float rangeMin,
                float rangeMax,
                bool offAtBottom,
                std::function<float()> level,
                std::atomic<bool>& hitFlag);

    /** How many decimals the value is shown and typed with. */
    void setNumberDecimals (int decimals);

    /** A second rail at the other edge. */
    GuardRail& addSideRail (juce::RangedAudioParameter& value, float rangeMin, float rangeMax);

    /** A picture between the rails. */
    void setCentre (std::unique_ptr<juce::Component> picture);

    void hideLamp();

    juce::Rectangle<int> headerArea() override { return headerNotch; }
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen
    std::vector<Mark> marks;
    int markDecimals = 0;
    bool showMarkLabels = true;
    bool railOnLeft = true;

    GuardRail rail;
    GuardLamp lamp;

private:
    void layoutBody (juce::Rectangle<int> body) override;
    void paintContent (juce::Graphics&) override;
    void openMenu (juce::Point<int> place) const;

    const juce::String name;
    std::unique_ptr<juce::Component> centre;
    std::unique_ptr<GuardRail> sideRail;
    juce::Rectangle<int> marksArea;
};

} // namespace wrenamp
