#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** A link to a web page. JUCE's own links are opened by a shell, this one is not. */
class LinkButton final : public juce::HyperlinkButton
{
public:
    LinkButton (const juce::String& text, const juce::URL&, juce::Colour, const juce::Font&);

private:
    void clicked() override;
};

} // namespace mossgate::appkit
