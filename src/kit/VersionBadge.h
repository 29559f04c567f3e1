#pragma once

#include "kit/AboutPanel.h"

namespace mossgate::appkit
{

/** Opens the About panel: over a whole window, or beside the badge where that is shown. */
class VersionBadge final : public juce::Component, public juce::SettableTooltipClient
{
public:
    using Config = AboutConfig;
    using Panel = AboutPanel;

    /** The checker outlives the badge. */
    VersionBadge (UpdateChecker&, Config, const juce::String& format, juce::Typeface::Ptr);
    ~VersionBadge() override;

    /** Over the parent, until the panel is closed. Without one over the badge's window. */
    void showAbout (juce::Component* parent);
    /** In a call-out at the badge. */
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
