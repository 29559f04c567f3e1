#pragma once

#include "kit/AboutPanel.h"

namespace mossgate::appkit
{

/** Shows the version, and opens the About panel: over a whole window, or in a call-out beside the badge. */
class VersionBadge final : public juce::Component, public juce::SettableTooltipClient
{
public:
    using Config = AboutConfig;
    using Panel = AboutPanel;

    /** The checker must outlive the badge. */
    VersionBadge (UpdateChecker&, Config, const juce::String& format, juce::Typeface::Ptr);
    ~VersionBadge() override;

    /** Shows the About panel over the parent, or over the badge's window if the parent is nullptr. */
    void showAbout (juce::Component* parent);
    /** Shows the About panel in a call-out at the badge. */
    void open();

    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    class AboutOverlay;

    std::unique_ptr<Panel> makePanel();

    UpdateChecker& checker;
    Config config;
    const juce::String format;
    const juce::Typeface::Ptr typeface;
    std::unique_ptr<AboutOverlay> overlay;
};

} // namespace mossgate::appkit
