#pragma once

#include "kit/VSwitch.h"

namespace wrenamp
{

/** Returns the text for an option beside its switch. "On", "off" and bare numbers include the selector's name. */
juce::String optionLabel (const juce::String& name, const juce::String& value);

/** Returns the tooltip of a selector. */
juce::String selectorTooltip (const juce::String& name, const juce::StringArray& options);

/** Returns all options in one line. */
juce::String joinOptions (const juce::StringArray& options);

/** Returns whether the options are OFF and ON. */
bool isOffOn (const juce::StringArray& options);

/** One of the device's selectors: a small switch with the current option beside it. A click on the text selects the
    next option. */
class SelectorRow final : public juce::Component, public juce::SettableTooltipClient
{
public:
    /** Pass both in capitals. */
    SelectorRow (const juce::String& name, const juce::StringArray& options);

    /** Shows an option without calling onChange. */
    void setIndex (int);
    int preferredWidth() const;

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void (int)> onChange;

private:
    juce::String textOf (int option) const;

    const juce::String name;
    const juce::StringArray options;
    VSwitch lever;
};

} // namespace wrenamp
