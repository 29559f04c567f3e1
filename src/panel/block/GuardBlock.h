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

/** A narrow block, such as the gate or the limiter: a rail for its main parameter, with a scale, and a lamp below. It
    can also have a second rail and a picture. */
class GuardBlock final : public BlockFrame
{
public:
    struct Mark
    {
        float value = 0.0f;
        bool labelled = false;
    };

    /** `level` returns the brightness of the lamp, 0 to 1. `hitFlag` is set when the stage has acted on the signal. */
    GuardBlock (const juce::String& name,
                juce::RangedAudioParameter& value,
                juce::RangedAudioParameter& power,
                float rangeMin,
                float rangeMax,
                bool offAtBottom,
                std::function<float()> level,
                std::atomic<bool>& hitFlag);

    /** Sets the number of decimals for showing and typing the value. */
    void setNumberDecimals (int decimals);

    /** Adds a second rail at the opposite edge. */
    GuardRail& addSideRail (juce::RangedAudioParameter& value, float rangeMin, float rangeMax);

    /** Places a picture between the rails. */
    void setCentre (std::unique_ptr<juce::Component> picture);

    void hideLamp();

    juce::Rectangle<int> headerArea() override { return headerNotch; }
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void (juce::Point<int>)> onMenu; // with screen coordinates
    std::vector<Mark> marks;
    int markDecimals = 0;
    bool showMarkLabels = true;
    bool railOnLeft = true;

    GuardRail rail;
    GuardLamp lamp;

private:
    void layoutBody (juce::Rectangle<int> body) override;
    void paintContent (juce::Graphics&) override;
    void openMenu (juce::Point<int> screenPosition) const;

    const juce::String name;
    std::unique_ptr<juce::Component> centre;
    std::unique_ptr<GuardRail> sideRail;
    juce::Rectangle<int> marksArea;
};

} // namespace wrenamp
