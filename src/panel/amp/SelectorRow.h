#pragma once

#include "kit/VSwitch.h"

namespace wrenamp
{

/** What a selector's option is called beside its switch: a number or a plain "on" says nothing without the name. */
juce::String optionLabel (const juce::String& name, const juce::String& value);

/** What a selector's tooltip says. */
juce::String selectorHelp (const juce::String& name, const juce::StringArray& options);
juce::String optionsInARow (const juce::StringArray& options);

/** Options in capitals that are just off and on. */
bool isOffOn (const juce::StringArray& options);

/** One of the device's selectors, as a small switch with its present option beside it. A click on the text steps on. */
class SelectorRow final : public juce::Component, public juce::SettableTooltipClient
{
public:
    /** Both in capitals. */
    SelectorRow (const juce::String& name, const juce::StringArray& options);

    /** Shows an option without calling onChange. */
    void setIndex (int);
    int preferredWidth() const;

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void (int)> onChange;

private:
    juce::String shownText (int option) const;

    const juce::String name;
    const juce::StringArray options;
    VSwitch lever;
};

} // namespace wrenamp
