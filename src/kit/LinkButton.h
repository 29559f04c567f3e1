#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** A text that leads to a web page. No shell is asked to open it. */
class LinkButton final : public juce::HyperlinkButton
{
public:
    LinkButton (const juce::String& text, const juce::URL&, juce::Colour, const juce::Font&);

private:
    void clicked() override;
};

} // namespace mossgate::appkit
