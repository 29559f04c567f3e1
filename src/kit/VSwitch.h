#pragma once

#include "kit/KeyControl.h"

#include <functional>

namespace wrenamp
{

/** A selector with a cell for each option. It is vertical with labels at the right, or horizontal with labels below. */
class VSwitch final : public KeyControl<juce::Component>, public juce::SettableTooltipClient
{
public:
    VSwitch();

    void setLabels (const juce::StringArray& newLabels);

    /** Shows an option without calling onChange. */
    void setIndex (int newIndex);
    int getIndex() const noexcept { return index; }

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void (int)> onChange;
    juce::Colour colour;
    bool horizontal = false;
    bool labelsBelow = true; // for a horizontal selector; false hides the labels

private:
    void moveByKeys (int steps) override;
    bool isFirstOnTop() const override { return ! horizontal; }
    void choose (int option);
    void paintVertical (juce::Graphics&) const;
    void paintHorizontal (juce::Graphics&) const;

    juce::StringArray labels;
    int index = 0;
};

} // namespace wrenamp
