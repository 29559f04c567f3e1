#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** A selector with one cell for each option: upright with the labels to its right, or lying with the labels below. */
class VSwitch final : public juce::Component, public juce::SettableTooltipClient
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
    bool labelsBelow = true; // lying: without labels the slot is centred in the height

private:
    void paintUpright (juce::Graphics&) const;
    void paintLying (juce::Graphics&) const;

    juce::StringArray labels;
    int index = 0;
};

} // namespace wrenamp
