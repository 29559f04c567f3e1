#pragma once

#include "kit/BrandBlister.h"

namespace mossgate::appkit::chrome
{

/** The thin line along the header's lower edge and around the brand's tab. */
class ChromeUnderline final : public juce::Component, private juce::ComponentListener
{
public:
    ChromeUnderline (juce::Component& tab, HeaderShape, const ChromeTheme&);
    ~ChromeUnderline() override;

    void paint (juce::Graphics&) override;

private:
    void componentMovedOrResized (juce::Component&, bool, bool) override { repaint(); }
    void componentBeingDeleted (juce::Component&) override { tracked = nullptr; }

    juce::Component* tracked;
    HeaderShape shape;
    ChromeTheme theme;
};

} // namespace mossgate::appkit::chrome
