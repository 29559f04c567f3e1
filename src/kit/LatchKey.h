#pragma once

#include "kit/KeyControl.h"

#include <functional>

namespace wrenamp
{

/** A button with a lamp, which is lit while the button is latched. A click only calls onClick: the owner decides
    whether to latch the button. It can have a second zone at its right end, with its own text and action. */
class LatchKey final : public KeyControl<juce::Component>, public juce::SettableTooltipClient
{
public:
    explicit LatchKey (const juce::String& label);

    void setLatched (bool shouldBeLatched);
    bool isLatched() const noexcept { return latched; }

    /** An empty text removes the second zone. */
    void setSecondLabel (const juce::String& newLabel);

    /** Returns the width for the label and for the widest text of the second zone. */
    int preferredWidth() const;

    juce::String getTooltip() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void()> onClick;
    std::function<void()> onSecondClick;
    std::function<void()> onRightClick;
    juce::String secondTooltip;
    float secondLabelWidth = 0.0f; // of the widest text that the second zone will show

private:
    void moveByKeys (int steps) override;
    int secondZoneWidth() const;
    bool isInSecondZone (float x) const;
    void paintSecondZone (juce::Graphics&, juce::Rectangle<float> zone, bool hovered) const;

    const juce::String label;
    juce::String secondLabel;
    bool latched = false;
    bool hoverSecond = false;
};

} // namespace wrenamp
